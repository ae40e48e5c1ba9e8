import { Collection, EditableCollection } from '#core/values/collections/collection.ts'
import { CoreError, type DuplicateError, type NotFoundError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import type { DomainTypeName } from '#core/values/names/names.ts'
import { Result } from '#core/values/result.ts'
import { DomainType, type LocalDomainType, type OverlayDomainType } from './domain-type.ts'

const RULES = {
  keyOf: (type: DomainType): DomainTypeId => type.id,
  duplicateError: (type: DomainType): DuplicateError => CoreError.duplicate('DomainTypeId', type.id),
  missingError: (id: DomainTypeId): NotFoundError => CoreError.notFound('DomainType', id),
  secondaryKeys: [
    {
      extract: (type: DomainType): DomainTypeName => type.name,
      onCollision: (type: DomainType): DuplicateError => CoreError.duplicate('DomainTypeName', type.name),
    },
  ],
}

/** The declarations of one package, each with a name of its own. */
export class DomainTypeCollection extends EditableCollection<DomainTypeId, DomainType, DomainTypeCollection> {
  static readonly #empty = new DomainTypeCollection(new Map())

  #byName: ReadonlyMap<DomainTypeName, DomainType> | undefined
  #localTypes: readonly LocalDomainType[] | undefined
  #overlayTypes: readonly OverlayDomainType[] | undefined

  static empty(): DomainTypeCollection {
    return DomainTypeCollection.#empty
  }

  static from(types: Iterable<DomainType>): Result<DomainTypeCollection, DuplicateError> {
    const build = (byId: ReadonlyMap<DomainTypeId, DomainType>) =>
      byId.size === 0 ? DomainTypeCollection.empty() : new DomainTypeCollection(byId)
    return Collection.buildUnique({ items: types, ...RULES, build })
  }

  protected override regenerate(byId: ReadonlyMap<DomainTypeId, DomainType>): DomainTypeCollection {
    return new DomainTypeCollection(byId)
  }

  findByDeclarationName(name: DomainTypeName): DomainType | undefined {
    this.#byName ??= new Map(this.toArray().map((type) => [type.name, type]))
    return this.#byName.get(name)
  }

  getLocalById(id: DomainTypeId): LocalDomainType | undefined {
    const type = this.get(id)
    return type?.kind === 'local' ? type : undefined
  }

  getLocalTypes(): readonly LocalDomainType[] {
    this.#localTypes ??= this.toArray().filter(DomainType.isLocal)
    return this.#localTypes
  }

  getOverlayTypes(): readonly OverlayDomainType[] {
    this.#overlayTypes ??= this.toArray().filter(DomainType.isOverlay)
    return this.#overlayTypes
  }

  addNew(type: DomainType): Result<DomainTypeCollection, DuplicateError> {
    return this.addUnique(type, RULES)
  }

  replace(type: DomainType): Result<DomainTypeCollection, DuplicateError | NotFoundError> {
    return this.replaceUnique<DuplicateError | NotFoundError>(type, RULES)
  }

  remove(id: DomainTypeId): Result<DomainTypeCollection, NotFoundError> {
    return this.removeExisting(id, RULES.missingError)
  }

  renamePackageId(oldId: PackageId, newId: PackageId): Result<DomainTypeCollection, DuplicateError> {
    const renamed = Result.traverse(this, (type) => DomainType.renamePackageId(type, oldId, newId))
    if (renamed.kind === 'failure') return renamed
    const isSame = renamed.value.every((type) => this.get(type.id) === type)
    return isSame ? Result.success(this) : DomainTypeCollection.from(renamed.value)
  }
}
