import type { AuthoredValueRowKey } from '#core/model/instances/instance-records.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { ProgramScope } from '#core/model/resources/master-data/program-scopes.ts'
import type { UiComponentItemKind } from '#core/model/ui-components/component-item.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { DomainTypeInstanceId, UiComponentItemId } from '#core/values/names/identifiers.ts'
import type { InstanceCellError, NamedProperty } from './cell-causes.ts'

/** Where a finding can be mended: the thing that it is about, and the place inside it. */
export type FindingPlace = {
  readonly subject: ProblemSubject
  readonly inside?: PlaceInside
  /** Of rows and cells: a package may have rows of a type of which it declares nothing. */
  readonly rowType?: PackageTypeKey
}

export type PlaceInside = PropertyPlace | CellPlace | FieldPlace | OutputPlace | ItemPlace

/** A property of a type; below the first one, properties of the elements in its list. */
export type PropertyPlace = { readonly kind: 'property'; readonly path: readonly NamedProperty[] }

/** A row, or a value in it: from the cell down through elements and embedded records. */
export type CellPlace = {
  readonly kind: 'cell'
  readonly instanceId: DomainTypeInstanceId
  readonly rowKey?: AuthoredValueRowKey | undefined
  readonly path: readonly CellStep[]
}

/** A property, or an element of the list before it. */
export type CellStep = NamedProperty | { readonly index: number }

/** A field of a resource. */
export type FieldPlace = {
  readonly kind: 'field'
  /** A field name, or a path of names and indexes below one. */
  readonly parameterName: string
  /** The action program that fills the field; absent for the model's own fields. */
  readonly program?: ProgramScope | undefined
  /** Of the transform that is called there. */
  readonly argument?: string | undefined
}

/** An output of a transform, or what it fills there. */
export type OutputPlace = {
  readonly kind: 'output'
  readonly outputIndex: number
  readonly parameterName?: string | undefined
}

/** An item of a UI component, or what is chosen in it. */
export type ItemPlace = {
  readonly kind: 'item'
  readonly itemId: UiComponentItemId
  readonly itemName: string
  /** Tells those apart that have no name yet. */
  readonly itemKind?: UiComponentItemKind | undefined
  readonly slot?: string | undefined
}

export const CellPlace = {
  of({ instanceId, rowKey, element, inlineMember, propertyId, propertyName }: InstanceCellError): CellPlace {
    const elementSteps = (element?.path ?? []).flatMap((step): CellStep[] => [
      { propertyId: step.listPropertyId, propertyName: step.listPropertyName },
      { index: step.index },
    ])
    return {
      kind: 'cell',
      instanceId,
      rowKey,
      path: [
        ...(elementSteps.length === 0 ? [{ propertyId, propertyName }] : elementSteps),
        ...namedProperty(element),
        ...(inlineMember?.path ?? []),
      ],
    }
  },
}

const namedProperty = ({ propertyId, propertyName }: Partial<NamedProperty> = {}): readonly NamedProperty[] =>
  propertyId === undefined || propertyName === undefined ? [] : [{ propertyId, propertyName }]

const subjects = new WeakChainCache<ProblemSubject>()

/** The declaration of the package that describes the rows; the package itself where it declares none. */
export const subjectOfRows = ({ pkg, project }: ProjectPackage, type: PackageTypeKey): ProblemSubject =>
  cachedComputeWeakChain(subjects, [project.structure], `${pkg.id}/${PackageTypeKey.toKeyString(type)}`, () => {
    const [declaration] = project.typeIndex.declarationsOfRoot(pkg, type)
    return declaration === undefined
      ? { kind: 'package', packageId: pkg.id }
      : { kind: 'domainType', packageId: pkg.id, domainTypeId: declaration.id }
  })
