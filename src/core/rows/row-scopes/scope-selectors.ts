import type { DomainTypeProperty } from '#core/model/domain-types/properties/property-tree.ts'
import { type MountedSite, mountedSiteEffectiveProperties } from '#core/model/project/mounted-site.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { RowSourceCoordinate } from '#core/model/references/row-source-coordinate.ts'
import type { MatchedRowScopeDirection } from '#core/model/resources/master-data/row-selection.ts'
import type { MountShape } from '#core/rows/binding-analysis/sources/mount-shape.ts'
import { type ElementHostRelation, elementHostRelation } from './element-host-relation.ts'

/** One way to find the row of an ancestor to which a row belongs. */
export type RowScopeSelector<Ancestor> =
  | { readonly kind: 'childUnresolved' }
  /** Both read the same rows. */
  | { readonly kind: 'sameTypeAncestor'; readonly ancestor: Ancestor }
  /** The rows of one are elements in those of the other. */
  | {
      readonly kind: 'ancestorElementHost'
      readonly ancestor: Ancestor
      readonly relation: Exclude<ElementHostRelation, 'unrelated'>
    }
  | { readonly kind: MatchedRowScopeDirection; readonly ancestor: Ancestor; readonly property: DomainTypeProperty }
  /** The reference could name the rows of any ancestor. */
  | {
      readonly kind: 'referenceUnresolved'
      readonly ancestor: Ancestor
      readonly direction: MatchedRowScopeDirection
      readonly property: DomainTypeProperty
    }

/** Several references connect the two, and none is guessed. */
export type AmbiguousReferences<Ancestor> = {
  readonly direction: MatchedRowScopeDirection
  readonly ancestor: Ancestor
  readonly properties: readonly DomainTypeProperty[]
}

export type RowScopeSelectorPlan<Ancestor> = {
  /** In the order in which they are tried. */
  readonly selectors: readonly RowScopeSelector<Ancestor>[]
  readonly ambiguous: readonly AmbiguousReferences<Ancestor>[]
}

/**
 * Which ancestor decides about the rows of a resource, and how. Editor, deployment and generated code all ask here;
 * none of them walks the ancestors itself. `ancestorShape` gives nothing for an ancestor whose rows are not known.
 */
export function planRowScopeSelectors<Ancestor>({
  bound,
  ancestorsNearestFirst,
  childShape,
  ancestorShape,
}: {
  readonly bound: ProjectPackage
  readonly ancestorsNearestFirst: readonly Ancestor[]
  readonly childShape: MountShape | undefined
  readonly ancestorShape: (ancestor: Ancestor) => MountShape | undefined
}): RowScopeSelectorPlan<Ancestor> {
  if (childShape === undefined) return { selectors: [{ kind: 'childUnresolved' }], ambiguous: [] }
  const selectors: RowScopeSelector<Ancestor>[] = []
  const ambiguous: AmbiguousReferences<Ancestor>[] = []
  const childReferences = referencesOf(bound, childShape.site)
  for (const ancestor of ancestorsNearestFirst) {
    const shape = ancestorShape(ancestor)
    if (shape !== undefined && RowSourceCoordinate.equals(shape.coordinate, childShape.coordinate)) {
      selectors.push({ kind: 'sameTypeAncestor', ancestor })
    }
    const relation = elementHostRelation(childShape.site, shape?.site)
    if (relation !== 'unrelated') selectors.push({ kind: 'ancestorElementHost', ancestor, relation })
    const sides = [
      { direction: 'childRefToAncestor', references: childReferences, target: shape },
      {
        direction: 'ancestorRefToChild',
        references: shape === undefined ? [] : referencesOf(bound, shape.site),
        target: childShape,
      },
    ] as const
    for (const { direction, references, target } of sides) {
      const unresolved = references.find(({ type }) => type === undefined)
      if (unresolved !== undefined) {
        selectors.push({ kind: 'referenceUnresolved', ancestor, direction, property: unresolved.property })
        return { selectors, ambiguous }
      }
      const properties = references.filter(({ type }) => readsType(target, type)).map(({ property }) => property)
      const [property, ...others] = properties
      if (others.length > 0) ambiguous.push({ direction, ancestor, properties })
      else if (property !== undefined) selectors.push({ kind: direction, ancestor, property })
    }
  }
  return { selectors, ambiguous }
}

type Reference = {
  readonly property: DomainTypeProperty
  /** Absent when the target type does not resolve. */
  readonly type: PackageTypeKey | undefined
}

const referencesOf = (bound: ProjectPackage, site: MountedSite): readonly Reference[] =>
  mountedSiteEffectiveProperties(site)
    .ordered.filter(({ type }) => type.kind === 'ref')
    .map((property) => ({ property, type: bound.refTargetTypeForProperty(site, property.id) }))

/** References name rows, never elements of lists. */
const readsType = (shape: MountShape | undefined, type: PackageTypeKey | undefined): boolean =>
  shape?.coordinate.kind === 'ordinary' && type !== undefined && PackageTypeKey.equals(shape.coordinate.type, type)
