import { deployInstanceResolverFor } from '#core/deploy/rows/deploy-instance-resolver.ts'
import { rowReadPlanOf } from '#core/deploy/rows/mapping/row-read-plan.ts'
import { warningTypeRefForCriteria } from '#core/deploy/rows/type-references.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import {
  type DomainTypeProperty,
  elementSchemaOf,
  InlineElementSchema,
} from '#core/model/domain-types/properties/property-tree.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { CellElementStep, InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { collectRefProperties, referenceCellCauses } from '#core/rows/checks/reference-errors.ts'
import {
  collectDeployWithheldReferences,
  type DeployWithheldReference,
  type InstanceValidation,
} from '#core/rows/checks/withheld-references.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { masterDataPropertyReads } from '#core/transforms/resource-facts/property-usages.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import { isStaticList, isStaticObject, type StaticValue } from '#core/values/json/static-value.ts'
import type { PropertyId } from '#core/values/names/identifiers.ts'

/**
 * References in the rows that a package sends whose row another package keeps back while a third row now has its id.
 * They arrive, and name the wrong row. One that names no row at all arrives as it is and is told by the build.
 */
export function collectTakenOverReferences({
  project,
  pkg,
  bound,
}: Pick<PackageReadScope, 'project' | 'pkg' | 'bound'>): readonly DeployTemplateWarning[] {
  const { typeKeys } = rowReadPlanOf(bound)
  const withheld = withheldReferencesIn(project, typeKeys)
  const resolver = withheld.length === 0 ? undefined : deployInstanceResolverFor(pkg, project)
  if (resolver?.kind !== 'success') return []
  return withheld.flatMap(({ referrer, rowType, rowId, rowKey, refId, targetType, targetRowType }) => {
    const { selection } = resolver.value.scopedRowSourceAt(targetRowType)
    if (selection.lookupExactId(refId).kind === 'missing') return []
    return [
      {
        kind: 'referenceTakenOver',
        packageId: referrer.id,
        domainType: warningTypeRefForCriteria({ canonicalType: rowType }, pkg, project),
        rowId,
        ...(rowKey === undefined ? {} : { rowKey }),
        refId,
        targetType: { typeId: targetRowType.domainTypeId, label: targetType },
      },
    ]
  })
}

type ReferenceErrors = InstanceValidation['errors']

const errorsOfProject = new WeakMap<Project, Map<string, ReferenceErrors>>()

/** In the rows of the given types; those of a type are looked through once for all packages that send them. */
const withheldReferencesIn = (project: Project, typeKeys: ReadonlySet<string>): readonly DeployWithheldReference[] =>
  collectDeployWithheldReferences({
    project,
    validateForDeploy(pkg, type) {
      const typeKey = PackageTypeKey.toKeyString(type)
      if (!typeKeys.has(typeKey)) return { errors: [] }
      const errors = cachedComputeTwoLevel(errorsOfProject, project, `${pkg.id}/${typeKey}`, () =>
        referenceErrorsOf(project, pkg, type),
      )
      return { errors }
    },
  })

/** Of the cells that master data reads, in rows of the package and in what it changes in rows of others. */
function referenceErrorsOf(project: Project, pkg: Package, type: PackageTypeKey): ReferenceErrors {
  const resolution = InstanceTypeResolution.resolve({ project, rowPackage: pkg, type })
  if (resolution.kind !== 'resolved') return []
  const { effectiveProperties, properties: declared } = resolution.context.snapshot.resolved
  // Few cells have errors, so that only their properties are looked for in the bindings of the project.
  const isRead = masterDataPropertyReads(project, type, [...project])
  const properties = effectiveProperties.ordered.filter(holdsReferences)
  const context = CompositeIdentityContext.forPackage(pkg, project, 'deploy')
  const errorsIn = (
    row: Pick<InstanceCellError, 'instanceId' | 'rowKey'>,
    values: ReadonlyMap<PropertyId, StaticValue>,
  ): readonly InstanceCellError[] =>
    properties.flatMap((property) => {
      const declaration = declared.requireDeclaringType(property.id)
      const cell = { kind: 'cell', ...row, propertyId: property.id, propertyName: property.name } as const
      const errors = referencesIn(property, values.get(property.id), []).flatMap(({ holder, value, path }) =>
        collectRefProperties([holder], () => declaration).flatMap((reference): readonly InstanceCellError[] => {
          const found = referenceCellCauses({ property: reference, value, context, readByOf: () => 'deploy' })
          if (found === undefined) return []
          const element = { path, propertyId: holder.id, propertyName: holder.name }
          return [{ ...cell, ...(path.length === 0 ? {} : { element }), ...found }]
        }),
      )
      return errors.length > 0 && isRead(property) ? errors : []
    })
  return [
    ...Array.from(pkg.authoredInstances.getByType(type)).flatMap(({ id: instanceId, rowKey, values }) =>
      errorsIn({ instanceId, rowKey }, values),
    ),
    ...Array.from(pkg.overlayInstances.getByType(type)).flatMap(({ sourceInstanceId: instanceId, overrides }) =>
      errorsIn({ instanceId }, overrides),
    ),
  ]
}

function holdsReferences({ type }: DomainTypeProperty): boolean {
  const schema = elementSchemaOf(type)
  if (schema !== undefined) return InlineElementSchema.effectiveProperties(schema).ordered.some(holdsReferences)
  return (type.kind === 'list' ? type.elementType : type).kind === 'ref'
}

type HeldValue = {
  readonly holder: DomainTypeProperty
  readonly value: StaticValue | undefined
  readonly path: readonly CellElementStep[]
}

/** The value itself, or those of all elements in it at every depth. */
function referencesIn(
  holder: DomainTypeProperty,
  value: StaticValue | undefined,
  path: readonly CellElementStep[],
): readonly HeldValue[] {
  const schema = elementSchemaOf(holder.type)
  if (schema === undefined) return [{ holder, value, path }]
  if (!isStaticList(value)) return []
  const { ordered } = InlineElementSchema.effectiveProperties(schema)
  return value.flatMap((element, index) => {
    if (!isStaticObject(element)) return []
    const step = { listPropertyId: holder.id, listPropertyName: holder.name, index }
    return ordered.flatMap((member) => referencesIn(member, element[member.id], [...path, step]))
  })
}
