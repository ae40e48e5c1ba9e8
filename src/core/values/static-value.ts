/** A plain JSON value as people write it and projects store it; compared by value. */
export type StaticValue = null | boolean | number | string | StaticList | StaticObject
export type StaticList = readonly StaticValue[]
export type StaticObject = { readonly [member: string]: StaticValue }

export const isStaticList = (value: StaticValue): value is StaticList => Array.isArray(value)
