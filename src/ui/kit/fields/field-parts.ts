/** A text that describes the control of a form field. */
export type FieldPart = { readonly kind: 'description' | 'message'; readonly id: string }

/** Ids for `aria-describedby`: descriptions before messages, each in the order of their registration. */
export function describedBy(parts: readonly FieldPart[]): string | undefined {
  const idsOf = (kind: FieldPart['kind']) => parts.filter((part) => part.kind === kind).map((part) => part.id)
  return [...idsOf('description'), ...idsOf('message')].join(' ') || undefined
}
