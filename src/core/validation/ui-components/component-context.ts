import type { UiComponentDefinition } from '#core/model/ui-components/component-definition.ts'
import { UiComponentTarget } from '#core/model/ui-components/component-target.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { type RowElementTarget, resolveRowElementTarget } from './embedded-parent.ts'
import { type UiComponentScope, type UiItemOwner, type UiOwnerFailure, uiItemOwnerOf } from './item-owner.ts'
import type { CompanionLookup, CompanionOwner } from './wired-sources.ts'

/** What the items of one component can read. */
export type UiComponentContext = {
  readonly scope: UiComponentScope
  readonly target: UiComponentTarget
  /** What the component shows. */
  readonly owner: UiItemOwner
  /** Nothing for a type that is gone. */
  readonly companionOf: CompanionLookup
  readonly ownerOf: (target: UiComponentTarget) => Result<UiItemOwner, UiOwnerFailure>
  readonly rowElementTarget: () => RowElementTarget
}

const NO_PARENT_ROW: RowElementTarget = { kind: 'unsupported' }

/** Remembers its answers, so that it is made once for each revision of the project's types. */
export class UiComponentContexts {
  readonly #scope: UiComponentScope
  readonly #owners = new Map<string, Result<UiItemOwner, UiOwnerFailure>>()
  readonly #parents = new Map<string, RowElementTarget>()

  #itemsByClass?: ReadonlyMap<string, UiComponentItemId>

  constructor(scope: UiComponentScope) {
    this.#scope = scope
  }

  ownerOf(target: UiComponentTarget): Result<UiItemOwner, UiOwnerFailure> {
    return cachedCompute(this.#owners, UiComponentTarget.key(target), () => uiItemOwnerOf(target, this.#scope))
  }

  of({ target }: Pick<UiComponentDefinition, 'target'>): Result<UiComponentContext, UiOwnerFailure> {
    return Result.map(this.ownerOf(target), (owner) => ({
      scope: this.#scope,
      target,
      owner,
      companionOf: (typeId) => this.#companionOf(typeId),
      ownerOf: (other) => this.ownerOf(other),
      rowElementTarget: () => this.#rowElementTargetOf(target),
    }))
  }

  /** Two items of one class would share one file, which the later one gets. */
  itemOfClass(target: UiComponentTarget, className: string): UiComponentItemId | undefined {
    this.#itemsByClass ??= new Map(
      this.#scope.bound.pkg.uiComponents
        .toArray()
        .flatMap((definition) =>
          Array.from(definition.items.values(), (item) => [
            classKey(definition.target, item.componentClassName),
            item.id,
          ]),
        ),
    )
    return this.#itemsByClass.get(classKey(target, className))
  }

  #companionOf(typeId: DomainTypeId): CompanionOwner | undefined {
    const owner = Result.valueOrUndefined(this.ownerOf({ hostTypeId: typeId, propertyPath: [] }))
    if (owner?.rows.kind !== 'ordinary') return undefined
    const { singleEntry } = this.#scope.bound.project.typeIndex.typeIdentity(owner.rows.type)
    return { ...owner, isProjectSingleEntry: singleEntry.kind === 'singleEntry' }
  }

  #rowElementTargetOf(target: UiComponentTarget): RowElementTarget {
    const { bound, catalog } = this.#scope
    return target.propertyPath.length > 0
      ? NO_PARENT_ROW
      : cachedCompute(this.#parents, target.hostTypeId, () =>
          resolveRowElementTarget(target.hostTypeId, bound, catalog),
        )
  }
}

const classKey = (target: UiComponentTarget, className: string): string =>
  `${UiComponentTarget.key(target)} ${className}`
