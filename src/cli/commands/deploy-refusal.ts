import { type CliDiagnostic, CliFailure } from '#cli/frame/cli-result.ts'
import { entryOf } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'

export type RefusalReason = {
  readonly text: string
  /** Absent where it is mended in no package. */
  readonly mendedIn?: PackageId
  /** All that have it; the text names the first. */
  readonly rows?: readonly string[]
}

/** Why a package has no template. */
export type TemplateRefusal = {
  readonly packageId: PackageId
  /** One for each thing to repair. */
  readonly reasons: readonly RefusalReason[]
  readonly actionTransformRefusalCode?: 'CLI_ACTION_TRANSFORM_INVALID' | 'CLI_ACTION_TRANSFORM_INCOMPLETE'
}

/** One refused package keeps all templates from being written. What refuses several packages is said once. */
export function templateBuildRefusal(
  refusals: readonly TemplateRefusal[],
  consequence = 'no template was written',
): CliFailure {
  const told = new Map<string, RefusalReason & { readonly refused: PackageId[] }>()
  for (const { packageId, reasons } of refusals) {
    for (const reason of reasons) {
      const key = JSON.stringify([reason.mendedIn, reason.text])
      entryOf(told, key, () => ({ ...reason, refused: [] })).refused.push(packageId)
    }
  }
  const list = Array.from(told.values(), reasonLine).join('')
  // People read them in the message.
  const diagnostics = { diagnostics: Array.from(told.values(), reasonDiagnostic), areDiagnosticsWritten: true }
  const detail = refusals.map(({ packageId }) => packageId)
  const codes = refusals.map(({ actionTransformRefusalCode }) => actionTransformRefusalCode)
  if (codes.includes(undefined)) {
    const message = `${refusals.length} package(s) could not build a deploy template; ${consequence}${list}`
    return { ...CliFailure.operation('CLI_TEMPLATE_BUILD_REFUSED', message, detail), ...diagnostics }
  }
  const message =
    `${refusals.length} package(s) depend on action transforms with errors or unfinished outputs; ` +
    `${consequence}${list}`
  const code = codes.includes('CLI_ACTION_TRANSFORM_INVALID')
    ? 'CLI_ACTION_TRANSFORM_INVALID'
    : 'CLI_ACTION_TRANSFORM_INCOMPLETE'
  return { ...CliFailure.operation(code, message, detail), ...diagnostics }
}

type ToldReason = RefusalReason & { readonly refused: readonly PackageId[] }

/** As a check of the project has it. */
const reasonDiagnostic = ({ text, mendedIn, rows, refused }: ToldReason): CliDiagnostic => ({
  severity: 'error',
  message: `${mendedIn ?? refused.join(', ')}: ${text}`,
  ...(rows && { rows }),
})

/** Begins with the package in which it is mended, and tells which others it keeps back. */
function reasonLine({ text, mendedIn, refused }: ToldReason): string {
  const others = refused.filter((packageId) => packageId !== mendedIn)
  if (mendedIn === undefined || others.length === 0) return `\n  ${refused.join(', ')}: ${text}`
  return `\n  ${mendedIn}: ${text} (also keeps back: ${others.join(', ')})`
}
