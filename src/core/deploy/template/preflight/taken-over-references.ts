import { deployInstanceResolverFor } from '#core/deploy/rows/deploy-instance-resolver.ts'
import { rowReadPlanOf } from '#core/deploy/rows/mapping/row-read-plan.ts'
import { warningTypeRefForCriteria } from '#core/deploy/rows/type-references.ts'
import type { DeployTemplateWarning } from '#core/deploy/template/deploy-warnings.ts'
import type { PackageReadScope } from '#core/model/compiled-types/package-read-scope.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { InstanceCellError } from '#core/rows/checks/cell-causes.ts'
import { referenceCellCauses } from '#core/rows/checks/reference-errors.ts'
import { referencesOfRow } from '#core/rows/checks/row-references.ts'
import {
  collectDeployWithheldReferences,
  type DeployWithheldReference,
  type InstanceValidation,
} from '#core/rows/checks/withheld-references.ts'
import { InstanceTypeResolution } from '#core/rows/identity/instance-type-resolution.ts'
import { CompositeIdentityContext } from '#core/rows/identity/references/composite-identity-context.ts'
import { masterDataPropertyReads } from '#core/transforms/resource-facts/property-usages.ts'
import { cachedComputeTwoLevel } from '#core/values/collections/identity-cache.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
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
        rowType,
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
  const { resolved } = resolution.context.snapshot
  // Few cells have errors, so that only their properties are looked for in the bindings of the project.
  const isRead = masterDataPropertyReads(project, type, [...project])
  const context = CompositeIdentityContext.forPackage(pkg, project, 'deploy')
  const errorsIn = (
    row: Pick<InstanceCellError, 'instanceId' | 'rowKey'>,
    values: ReadonlyMap<PropertyId, StaticValue>,
  ): readonly InstanceCellError[] =>
    referencesOfRow(resolved, values).flatMap(({ cell, element, reference, value }): readonly InstanceCellError[] => {
      const found = referenceCellCauses({ property: reference, value, context, readByOf: () => 'deploy' })
      const property = resolved.effectiveProperties.byId.get(cell.propertyId)
      if (found === undefined || property === undefined || !isRead(property)) return []
      const { propertyId, propertyName } = cell
      return [{ kind: 'cell', ...row, propertyId, propertyName, ...(element && { element }), ...found }]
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
