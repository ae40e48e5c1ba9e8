declare const textKind: unique symbol

/** Text that has passed the check of the type that it names; plain text does not stand in for it. */
export type BrandedText<Kind extends string> = string & { readonly [textKind]: Kind }

/** Marks text as checked. Only the checks themselves and the `trusted` of a type call it. */
export function brandText<Text extends BrandedText<string>>(text: string): Text {
  return text as Text
}
