/*
 * Lists what the bindings and programs of a resource read, as records that resolve their sources
 * only on demand. A maker is first bound to a package and a resource; the generators then walk the
 * master data and hand it the owner, parameter and source of each read. Producing a read costs
 * little, since scopes and touches are worked out on first access and kept on the record. The kept
 * values are not refreshed, so a record is valid only for the project state it was made from.
 */
import { ACTION_PROGRAM_PATH, ActionProgram } from '#core/model/bindings/action-program.ts'
import { getStructuralBindingSources } from '#core/model/bindings/binding-kinds.ts'
import type { BindingSource } from '#core/model/bindings/binding-source.ts'
import {
  type BindingSourcePropertyTouch,
  iterateBindingSourcePropertyTouches,
} from '#core/model/bindings/source-touches.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import {
  inspectBindingSourceProperty,
  type SourceInspection,
} from '#core/rows/binding-analysis/sources/source-inspection.ts'
import {
  type BindingSourceScopes,
  effectiveMountOf,
  type ReachedResource,
  resolveBindingSourceResource,
  resolveBindingSourceScopes,
  type UnreachedScope,
} from '#core/rows/binding-analysis/sources/source-scopes.ts'
import type { Result } from '#core/values/result.ts'
import type { ResourceBindingRead } from './access-records.ts'

type ReadParts = Pick<ResourceBindingRead, 'owner' | 'parameterName' | 'source' | 'actionProperty' | 'rootProgram'>

/**
 * Generators take the maker as an argument, so they stay independent of how a read is resolved.
 */
export type ReadMaker = (parts: ReadParts) => ResourceBindingRead

/** Makes the reads of one resource. */
export const readOf =
  (bound: ProjectPackage, resource: MasterDataResource | UserDataResource): ReadMaker =>
  (parts) =>
    new BindingRead(parts, { bound, resource, masterDataResources: bound.pkg.masterDataResources })

/**
 * The computed values are getters on the prototype. Spreading a read into a new object loses
 * `sourcePackage`, `touches` and `sourceProperty`.
 */
class BindingRead implements ResourceBindingRead {
  readonly kind = 'read'
  readonly owner: ResourceBindingRead['owner']
  readonly parameterName: ResourceBindingRead['parameterName']
  readonly source: BindingSource
  readonly actionProperty?: ResourceBindingRead['actionProperty']
  readonly rootProgram?: true
  readonly #start: ReachedResource
  #scopes?: Result<BindingSourceScopes, UnreachedScope>
  #touches?: readonly BindingSourcePropertyTouch[]

  constructor({ owner, parameterName, source, actionProperty, rootProgram }: ReadParts, start: ReachedResource) {
    this.owner = owner
    this.parameterName = parameterName
    this.source = source
    // Parts that were not given are stored as undefined, so readers should test the value and not
    // use `in`.
    this.actionProperty = actionProperty
    this.rootProgram = rootProgram
    this.#start = start
  }

  get sourcePackage(): Package | undefined {
    // Undefined when the scopes of the source cannot be resolved; the failure itself is not passed
    // on here.
    const scopes = this.#resolvedScopes()
    return scopes.kind === 'success' ? scopes.value.pkg : undefined
  }

  get touches(): readonly BindingSourcePropertyTouch[] {
    this.#touches ??= this.#findTouches()
    return this.#touches
  }

  /**
   * Not kept on the record, unlike the scopes and touches: each access calls the inspection again,
   * so hold the result when it is needed twice.
   */
  get sourceProperty(): SourceInspection {
    const { bound, resource } = this.#start
    return inspectBindingSourceProperty({ source: this.source, bound, resource })
  }

  #resolvedScopes(): Result<BindingSourceScopes, UnreachedScope> {
    // A failure is kept as well, since a `Result` object is never nullish; the scopes are resolved
    // at most once for each read.
    this.#scopes ??= resolveBindingSourceScopes(this.source, this.#start.bound)
    return this.#scopes
  }

  #findTouches(): readonly BindingSourcePropertyTouch[] {
    const resolved = this.#resolvedScopes()
    // The failure carries scopes too, so a source that is not reached still yields touches, judged
    // from the last scope in the list.
    const { scopes } = resolved.kind === 'success' ? resolved.value : resolved.error
    const { pkg, scopeStart } = scopes.at(-1) ?? scopes[0]
    // The resource can be looked up only from resolved scopes. Otherwise the touches are found
    // without an origin mount.
    const reached =
      resolved.kind === 'success' ? resolveBindingSourceResource(this.source, this.#start, resolved.value) : undefined
    const originMountPath = reached && effectiveMountOf(reached)
    return iterateBindingSourcePropertyTouches(this.source, { scopeStart, resourcePackage: pkg, originMountPath })
  }
}

/** Of the model bindings, then of the programs. */
export function* iterateMasterDataReads(
  resource: MasterDataResource,
  read: ReadMaker,
): IterableIterator<ResourceBindingRead> {
  for (const owner of resource.declaredBindings) {
    const { parameterName } = owner
    // One binding can give several reads, one for each of its structural sources, or none.
    for (const source of getStructuralBindingSources(owner)) yield read({ owner, parameterName, source })
  }
  yield* iterateProgramReads(resource, read)
}

/**
 * Usable alone when the model bindings are not wanted. Being a generator, it does no work until it
 * is iterated.
 */
export function* iterateProgramReads(
  resource: MasterDataResource,
  read: ReadMaker,
): IterableIterator<ResourceBindingRead> {
  for (const { scope, program, actionPropertyIndex: index } of MasterDataResource.programScopes(resource)) {
    if (program === undefined) continue
    // Marks each read with its place: the root program, or the property and index of an action.
    // The index is compared with undefined because 0 is a valid one. Without an index the read
    // carries neither mark.
    const site =
      scope.kind === 'rootProgram'
        ? { rootProgram: true as const }
        : { ...(index === undefined ? {} : { actionProperty: { name: scope.propertyName, index } }) }
    // A concrete program has bindings of its own, which become the owners. For other kinds the
    // program itself is the owner, and all its sources share one fixed parameter path.
    if (program.kind === 'concrete') {
      for (const owner of program.requestBindings) {
        const { parameterName } = owner
        for (const source of getStructuralBindingSources(owner)) yield read({ owner, parameterName, source, ...site })
      }
    } else {
      for (const source of ActionProgram.collectSources(program)) {
        yield read({ owner: program, parameterName: ACTION_PROGRAM_PATH, source, ...site })
      }
    }
  }
}
