import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { valueBindingEquals } from './binding-equality.ts'
import { renameValueBindingPackageId, withoutLocalType } from './binding-references.ts'
import { collectStructuralErrors } from './checks/binding-structure.ts'
import type { BindingStructuralError } from './checks/structural-error.ts'
import { OrderedBindings } from './ordered-bindings.ts'
import type { ValueBinding } from './value-binding.ts'

/** The bindings of one resource or of one action request, in their order. Several may name the same parameter. */
export class ValueBindingCollection<Binding extends ValueBinding = ValueBinding> extends OrderedBindings<Binding> {
  static readonly #empty = new ValueBindingCollection<never>([])

  #preferredByName: ReadonlyMap<string, Binding> | undefined
  #preferredBindings: ValueBindingCollection<Binding> | undefined

  static empty(): ValueBindingCollection<never> {
    return ValueBindingCollection.#empty
  }

  static of<Binding extends ValueBinding>(bindings: readonly Binding[]): ValueBindingCollection<Binding> {
    return bindings.length === 0 ? ValueBindingCollection.#empty : new ValueBindingCollection(bindings)
  }

  filterByKind<Kind extends Binding['kind']>(kind: Kind): readonly Extract<Binding, { readonly kind: Kind }>[] {
    return this.itemsOfKind(kind)
  }

  /** The bindings that take effect: for each parameter the last one that does not leave it out, else the last one. */
  get preferredBindings(): ValueBindingCollection<Binding> {
    this.#preferredBindings ??= this.#with(
      this.items.filter((binding) => this.getPreferredByParameterName(binding.parameterName) === binding),
    )
    return this.#preferredBindings
  }

  getPreferredByParameterName(parameterName: string): Binding | undefined {
    this.#preferredByName ??= preferredByName(this.items)
    return this.#preferredByName.get(parameterName)
  }

  /** The stored objects in place of bindings that are equal to them. */
  reusingEqualFrom(stored: ValueBindingCollection<Binding>): ValueBindingCollection<Binding> {
    const unused = Map.groupBy(stored, parameterNameOf)
    const bindings = this.items.map((binding) => {
      const candidates = unused.get(binding.parameterName) ?? []
      const index = candidates.findIndex((candidate) => valueBindingEquals(candidate, binding))
      return candidates.splice(index, index === -1 ? 0 : 1)[0] ?? binding
    })
    return isSameList(bindings, stored.items) ? stored : this.#with(bindings)
  }

  collectStructuralErrors(): readonly BindingStructuralError[] {
    return this.items.flatMap(collectStructuralErrors)
  }

  renamePackageId(oldId: PackageId, newId: PackageId): ValueBindingCollection<Binding> {
    return this.#with(this.items.map((binding) => renameValueBindingPackageId(binding, oldId, newId)))
  }

  /** Without what the bindings read and write of a deleted type of their package. */
  withClearedLocalTypeRefs(typeId: DomainTypeId): ValueBindingCollection<Binding> {
    return this.#with(this.items.flatMap((binding) => withoutLocalType(binding, typeId) ?? []))
  }

  #with(bindings: readonly Binding[]): ValueBindingCollection<Binding> {
    return isSameList(bindings, this.items) ? this : ValueBindingCollection.of(bindings)
  }
}

const parameterNameOf = ({ parameterName }: ValueBinding): string => parameterName

const isSameList = <T>(a: readonly T[], b: readonly T[], equals: (x: T, y: T) => boolean = Object.is): boolean =>
  a.length === b.length &&
  a.every((item, index) => {
    const other = b[index]
    return other !== undefined && equals(item, other)
  })

function preferredByName<Binding extends ValueBinding>(bindings: readonly Binding[]): ReadonlyMap<string, Binding> {
  const preferred = new Map<string, Binding>()
  for (const binding of bindings) {
    const known = preferred.get(binding.parameterName)
    if (known === undefined || known.kind === 'skip' || binding.kind !== 'skip') {
      preferred.set(binding.parameterName, binding)
    }
  }
  return preferred
}
