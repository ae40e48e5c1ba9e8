const KINDS = ['none', 'masterData', 'userData', 'assetDelivery'] as const

/** Which kind of backend data carries a domain property. */
export type BindingHint = (typeof KINDS)[number]

export const BindingHint = {
  kinds: KINDS as readonly BindingHint[],

  /** Whether a resource has to bind the property; generated assets carry theirs without a binding. */
  isBindingRequired: (hint: BindingHint): boolean => hint === 'masterData' || hint === 'userData',

  isMasterDataDelivered: (hint: BindingHint): boolean => hint === 'masterData',

  /** Whether resources may read the property whatever they fill; the id of a row is known to all of them. */
  isAlwaysBindable: (hint: BindingHint, isId: boolean): boolean => isId || hint === 'none',

  /** Whether people write the value on the rows, so that no player's data may change it. */
  isAuthoredOnMasterRows: (hint: BindingHint): boolean => hint !== 'userData',
}
