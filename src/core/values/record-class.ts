/**
 * Base of a class whose values have the members of a record, so that the record's type alone declares them:
 * `class Shop extends recordClass<ShopRecord>() { … }`. Where callers need few of the members, hold the record in a
 * field instead.
 */
export function recordClass<Members extends object>(): new (members: Members) => Readonly<Members>
export function recordClass(): new (members: object) => object {
  return class {
    constructor(members: object) {
      Object.assign(this, members)
    }
  }
}
