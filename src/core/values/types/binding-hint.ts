const KINDS = ['none', 'masterData', 'userData', 'assetDelivery'] as const

/** Which kind of backend data carries a domain property. */
export type BindingHint = (typeof KINDS)[number]

export const BindingHint = {
  kinds: KINDS as readonly BindingHint[],

  is: (value: unknown): value is BindingHint => KINDS.some((kind) => kind === value),

  /** Whether a resource has to bind the property; generated assets carry theirs without a binding. */
  isBindingRequired: (hint: BindingHint): boolean => hint === 'masterData' || hint === 'userData',
}
