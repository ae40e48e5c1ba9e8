import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import {
  type AggregationUsage,
  classifyAggregatingMasterData,
  expressionReadsProperty,
} from '#core/rows/binding-access/aggregating-resources.ts'
import { hostMountTouches, judgePropertyBindingTouches } from '#core/rows/binding-access/property-touches.ts'
import type { WrittenAggregationCall } from '#core/values/expressions/call-arguments.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import type { PropertyBindingScan } from './binding-scan.ts'
import { reachesRows } from './mount-scope-usages.ts'
import type { PropertyUsageTarget } from './usage-targets.ts'

export function collectExpressionPropertyUsages(
  scan: PropertyBindingScan,
  resources: Iterable<MasterDataResource>,
): void {
  const classify = (call: WrittenAggregationCall): AggregationUsage => {
    if (!expressionReadsProperty(call, scan.target.propertyId)) return 'none'
    return scan.target.rowSource === undefined ? typeExpressionRead(scan, call) : rowSourceExpressionRead(scan, call)
  }
  for (const { resource, kind } of classifyAggregatingMasterData(resources, classify)) {
    scan.add(resource, { kind: 'expression', determination: kind === 'possible' ? 'determined' : 'undetermined' })
  }
}

function typeExpressionRead(
  { bound, target }: PropertyBindingScan,
  { selector, propertyArgument }: WrittenAggregationCall,
): AggregationUsage {
  if (selector === undefined) return 'none'
  if (selector.kind === 'inlineElement') {
    const { host, propertyPath } = selector.mount
    const declaration = bound.resolveMountPathToTypeResolution(host)?.resolution.declaration
    const isRead = propertyPath[0] === target.propertyId && includes(target, declaration)
    return isRead ? 'possible' : 'none'
  }
  const isNamed = propertyArgument === target.propertyId && target.typeIds.has(selector.typeId)
  return isNamed && includes(target, closureDeclaration(bound, selector.typeId)) ? 'possible' : 'none'
}

const includes = (target: PropertyUsageTarget, declaration: PackageTypeKey | undefined): boolean =>
  declaration !== undefined && target.includesResolvedType(declaration)

function closureDeclaration(
  { pkg, project }: ProjectPackage,
  typeId: PackageTypeKey['domainTypeId'],
): PackageTypeKey | undefined {
  const found = project.typeIndex.resolveTypeIdInClosureOf(pkg, typeId, { lookup: 'declaration' })
  if (found.kind !== 'resolved') return undefined
  return { packageId: found.match.pkg.id, domainTypeId: found.match.domainType.id }
}

function rowSourceExpressionRead(
  scan: PropertyBindingScan,
  { selector, propertyArgument }: WrittenAggregationCall,
): AggregationUsage {
  const { rowSource, propertyId } = scan.target
  if (selector === undefined) {
    return rowSource !== undefined && reachesRows(scan.bound, rowSource) ? 'undetermined' : 'none'
  }
  const mountPath = selector.kind === 'ordinary' ? MountPath.local(selector.typeId) : selector.mount
  const read = propertyArgument === propertyId ? [{ mountPath, propertyId }] : []
  const judged = judgePropertyBindingTouches([...read, ...hostMountTouches(mountPath)], propertyId, (touch) =>
    scan.judgeMount(touch.mountPath),
  )
  return judged.kind === 'matched' ? 'possible' : judged.kind
}
