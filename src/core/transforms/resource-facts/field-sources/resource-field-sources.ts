/*
 * Finds, without reading rows, where each field of a master data resource takes its value from.
 * `of` hands out one instance per package revision, catalog and resource, which works out its
 * placement and fields when first asked. A field is looked up by its own binding, then by bindings
 * of its members, and the result passes through the check for values that the deployment
 * assembles, which can replace it. The field map is cached by project structure instead of
 * revision, so nothing in it may depend on rows.
 */
import { TransactionActionCategory } from '#core/catalog/actions/action-category.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog } from '#core/catalog/models/model-catalog.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import type { RuntimeValueBinding } from '#core/model/bindings/value-binding.ts'
import { bindMasterDataResource } from '#core/model/bound-resources/bound-resources.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import { requirePackageRevision } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { selfAndAncestors } from '#core/model/references/parent-ref.ts'
import { PropertyValueRead } from '#core/rows/checks/cell-rules.ts'
import { ACTION_FIELDS, programFieldSource } from '#core/transforms/binding-checks/documents/program-fields.ts'
import type {
  BoundResourceQuestion,
  ResourceQuestion,
} from '#core/transforms/binding-checks/resources/resource-facts.ts'
import { type RowPlacement, rowPlacementOf } from '#core/transforms/resource-facts/row-placement.ts'
import { projectTargets } from '#core/transforms/transform-checks/overlays/transform-row-targets.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { KvxPropertyName } from '#core/values/names/catalog-names.ts'
import { type PropertyId, RESERVED_ID } from '#core/values/names/identifiers.ts'
import { BindingParameterPath, isSameOrDescendantPropertyPath } from '#core/values/paths/property-path.ts'
import { deployAssembledFields } from './deploy-assembled-fields.ts'
import {
  type FieldFill,
  type FieldSource,
  fieldFillOf,
  type ResourceFields,
  type RowCellAuthor,
} from './field-source.ts'

/**
 * `bound: false` sets this apart from a binding that reads foreign rows, which also yields no
 * value but with `bound: true`.
 */
const UNBOUND: FieldSource = { kind: 'noValue', bound: false }
const UNKNOWN: FieldSource = { kind: 'unknown' }

const sourcesOfRevision = new WeakChainCache<ResourceFieldSources>()

/** The fields outlive edits of rows; the sources hold their revision, and so live no longer than that. */
const fieldsOfStructure = new WeakChainCache<ResourceFields>()

/** Where the fields of a master data resource get their values from. Evaluates no row. */
export class ResourceFieldSources {
  /** Nothing when the catalog lacks the model of the resource. */
  static of({ catalog, pkg, project, resource }: ResourceQuestion): ResourceFieldSources | undefined {
    const model = catalog.getModelFor(resource.location)
    if (model === undefined) return undefined
    const bound = requirePackageRevision(project, pkg)
    // The resource counts by identity, so a draft copy gets sources of its own even when its id is
    // the same.
    return cachedComputeWeakChain(
      sourcesOfRevision,
      [bound, catalog, resource],
      '',
      () => new ResourceFieldSources(model, { catalog, resource, bound }),
    )
  }

  /**
   * The model is resolved before construction, so an instance cannot exist without one.
   */
  readonly model: ModelCatalog
  /** Text of the rows that the resource reads; absent without a mount. */
  readonly rowSourceKey: string | undefined
  readonly #question: BoundResourceQuestion
  #placement?: RowPlacement
  #fields?: ResourceFields

  private constructor(model: ModelCatalog, question: BoundResourceQuestion) {
    const mount = question.bound.resolveEffectiveMountPath(question.resource)
    this.model = model
    this.rowSourceKey = mount && question.bound.mountRootKey(mount)
    this.#question = question
  }

  /** Absent sources tell nothing, so that each row has to be looked at. */
  static fillOf(sources: ResourceFieldSources | undefined, fieldName: KvxPropertyName): FieldFill {
    const source = sources?.fields.get(fieldName)
    return source === undefined ? 'perRow' : fieldFillOf(source)
  }

  get placement(): RowPlacement {
    const { catalog, resource, bound } = this.#question
    this.#placement ??= rowPlacementOf(catalog, bindMasterDataResource(bound.pkg.structure, resource))
    return this.#placement
  }

  /** Whether each row of the resource becomes an entry of the backend's data, its own or one inside a parent's. */
  get placesRows(): boolean {
    // Both halves are needed: a resource can have a place in the backend but no rows to read, or
    // rows but no place, as when its parent is missing.
    return this.rowSourceKey !== undefined && this.placement !== 'notPlaced'
  }

  get fields(): ResourceFields {
    const { catalog, resource, bound } = this.#question
    // The structure belongs to the whole project, so the package id completes the key. After an
    // edit of rows a new instance finds the map of the earlier one here. Whatever `#resolveFields`
    // starts to read has to be covered by these keys, or later revisions would get stale fields.
    this.#fields ??= cachedComputeWeakChain(
      fieldsOfStructure,
      [bound.project.structure, catalog, resource],
      bound.pkg.id,
      () => this.#resolveFields(),
    )
    return this.#fields
  }

  /** What a binding takes from a property that it reads. */
  directSource({ scopes, terminal }: BindingSource): FieldSource {
    // A value that is not read directly, or is read through a scope that leaves the row, cannot be
    // named here and is left to the built row.
    if (terminal.kind !== 'direct' || !this.#staysInRow(scopes)) return UNKNOWN
    const { bound } = this.#question
    const { mountPath, propertyId } = terminal
    const site = bound.resolveMountPathToSite(mountPath)
    // Root keys are compared, not the mount paths themselves. With `Quest` mounted, `Area.zone`
    // has another key and gives no value; the same goes for a path that no longer resolves and for
    // a resource without rows.
    if (site === undefined || this.rowSourceKey === undefined || bound.mountRootKey(mountPath) !== this.rowSourceKey) {
      return { kind: 'noValue', bound: true }
    }
    return propertyId === RESERVED_ID
      ? { kind: 'rowId' }
      : { kind: 'rowProperty', propertyId, cell: this.#cellAuthor(site, propertyId) }
  }

  /** A resource without rows of its own reads those of the nearest one above that has some. */
  #staysInRow(scopes: BindingSource['scopes']): boolean {
    // No scope means the row itself. Otherwise the last scope has to be the parent that lends its
    // rows: a resource without a mount below a parent mounted on `Quest` stays in the row when it
    // names that parent, but not when it names one further up. A resource with its own mount
    // leaves its row with any parent scope.
    const last = scopes.at(-1)
    if (last === undefined) return true
    const { resource, bound } = this.#question
    const holders = selfAndAncestors(bound.pkg.masterDataResources, resource)
    const provider = holders.find(({ ownMountPath }) => ownMountPath !== undefined)
    return last.kind === 'parent' && provider !== resource && provider?.id === last.parentResourceId
  }

  #resolveFields(): ResourceFields {
    const assembled = deployAssembledFields(this.model, this.#question)
    return new Map(
      this.model.getPropertyNames().map((name) => {
        const source = this.#fieldSource(name)
        // The source has to be found first, because the metadata field is assembled only where its
        // bindings leave it empty.
        return [name, assembled(name, source) ?? source]
      }),
    )
  }

  #fieldSource(name: KvxPropertyName): FieldSource {
    const { location, actionProgram, actionPropertyBindings, declaredBindings } = this.#question.resource
    // The fields of a transaction action are answered by its program and skip the bindings below.
    const isAction = TransactionActionCategory.forTransactionModel(location.service, location.modelName) !== undefined
    const actionField = isAction ? ACTION_FIELDS.find((field) => field === name) : undefined
    if (actionField !== undefined) return programFieldSource(actionProgram, actionField)
    const path = BindingParameterPath.trusted(name)
    const binding = declaredBindings.getPreferredByParameterName(path)
    const hasProgram = actionPropertyBindings.some(
      ({ propertyName, program }) => propertyName === name && program !== undefined,
    )
    // A chosen action fills the field only where no real binding stands; a static or row binding
    // on the same field wins over the program.
    if (hasProgram && (binding === undefined || binding.kind === 'skip')) return UNKNOWN
    if (binding !== undefined) return this.#bindingSource(binding)
    // The field's own binding has been ruled out by now, so members are looked at only when the
    // object is not bound whole.
    if (this.#hasBindingBelow(path)) return this.#memberSources(path, this.model)
    return this.model.getModelRef(name) === undefined ? UNBOUND : { kind: 'childElements' }
  }

  #bindingSource(binding: RuntimeValueBinding): FieldSource {
    switch (binding.kind) {
      case 'static':
        return { kind: 'static', value: binding.value }
      case 'skip':
        return UNBOUND
      case 'domainProperty':
        return this.directSource(binding.source)
      default:
        return UNKNOWN
    }
  }

  /** `holder` is the model of which the path names a field. */
  #memberSources(path: BindingParameterPath, holder: ModelCatalog): FieldSource {
    const { catalog, resource } = this.#question
    // The last step of the path names the field in `holder`: `goal.place` gives `place`. Without a
    // dot `lastIndexOf` is -1, the slice starts at 0, and `goal` stays whole.
    const model = memberModelOf(catalog, holder, path.slice(path.lastIndexOf('.') + 1))
    // A binding such as `rewards[0].count` starts with `rewards[`. Elements have no place in a map
    // by field name, so the field as a whole becomes unknown.
    const reachesElement = resource.declaredBindings
      .toArray()
      .some(({ parameterName }) => parameterName.startsWith(`${path}[`))
    if (model === undefined || reachesElement) return UNKNOWN
    // Goes down only where a binding lies deeper, so the declared paths limit the depth even if a
    // model refers to itself. An unbound member counts as unbound even when it has a model, unlike
    // a field at the top, which becomes `childElements`.
    const sourceOf = (member: BindingParameterPath): FieldSource => {
      const binding = resource.declaredBindings.getPreferredByParameterName(member)
      if (binding !== undefined) return this.#bindingSource(binding)
      return this.#hasBindingBelow(member) ? this.#memberSources(member, model) : UNBOUND
    }
    const fields = model
      .getPropertyNames()
      .map((name) => [name, sourceOf(BindingParameterPath.child(path, name))] as const)
    return { kind: 'object', model, fields: new Map(fields) }
  }

  #hasBindingBelow(path: BindingParameterPath): boolean {
    // The path itself is left out, since a binding on it gives the whole value and not a member.
    return this.#question.resource.declaredBindings
      .toArray()
      .some(({ parameterName }) => parameterName !== path && isSameOrDescendantPropertyPath(parameterName, path))
  }

  #cellAuthor(site: MountedSite, propertyId: PropertyId): RowCellAuthor {
    const type = site.kind === 'domainType' ? site.resolution.canonicalType : undefined
    const targets = type && projectTargets(this.#question.bound.project).get(PackageTypeKey.toKeyString(type))
    // Asked before the property itself, so a property that a transform fills counts as filled even
    // if people could write it too.
    if (targets?.filled.has(propertyId)) return 'filledByTransform'
    const property = mountedSiteEffectiveProperties(site).byId.get(propertyId)
    // A property counts as authored when an empty cell in it would be reported as a missing value.
    // One that the mounted site does not have is `notAuthored`, which makes the field one to mend
    // in the resource.
    const isAuthored = property !== undefined && PropertyValueRead.missingValueReason(property) === 'valueMissing'
    return isAuthored ? 'authored' : 'notAuthored'
  }
}

/** The model of the object that a field holds; nothing for a list or any other value. */
export function memberModelOf(catalog: Catalog, holder: ModelCatalog, fieldName: string): ModelCatalog | undefined {
  // `goal` has depth 0 and leads on to its model. `rewards` is a list with a greater depth and
  // gives nothing, just like a plain string field without a reference.
  const found = holder.getModelRef(fieldName)
  return found?.arrayDepth === 0 ? catalog.getModel(found.ref.targetService, found.ref.targetModel) : undefined
}
