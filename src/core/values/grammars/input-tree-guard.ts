import { z } from 'zod'

export type InputTreeIssue = { readonly path: readonly (string | number)[]; readonly message: string }

/** Refuses an input with issues before the recursive shape walks it. */
export function guardInputTree<Output>(
  shape: z.ZodType<Output>,
  issuesOf: (input: unknown) => readonly InputTreeIssue[],
): z.ZodType<Output> {
  const guard = z.unknown().superRefine((input, context) => {
    for (const { path, message } of issuesOf(input)) context.addIssue({ code: 'custom', path: [...path], message })
  })
  return guard.pipe(shape)
}
