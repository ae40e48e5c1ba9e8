/*
 * Picks from the warnings of a generator run those that mean a sent value of one type is lost. It
 * first finds the emitter whose declarations include the type, which may belong to another package
 * than the one asked about. The warnings are then narrowed to that emitter's package and type and
 * grouped by property.
 */
import type { PackageWarningGroup } from '#codegen/emit/plan/package-plans.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import { canonicalTypesOf } from '#core/model/canonical-types/canonical-types.ts'
import type { Project } from '#core/model/project/project.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { BinderWarning } from '#core/validation/generated-code/binder-warnings.ts'
import { lowerFirst } from '#core/values/names/letter-case.ts'

/** Why a value that is sent stays empty in the game. */
type LostValue = Extract<BinderWarning, { readonly kind: keyof typeof LOST_VALUES }>

/**
 * `LostValue` is derived from these keys, so a kind added here widens both the type and the check
 * at run time.
 */
const LOST_VALUES = {
  propertyNotRestorable: true,
  actionValueLost: true,
  requiredPropertyNotInEzModel: true,
  unwrittenAssignment: true,
} as const satisfies Partial<Record<BinderWarning['kind'], true>>

const isLostValue = (warning: BinderWarning): warning is LostValue => Object.hasOwn(LOST_VALUES, warning.kind)

type GeneratedType = {
  readonly project: Project
  readonly catalog: Catalog
  readonly type: PackageTypeKey
  /** Of the last run of the generator. */
  readonly warnings: readonly PackageWarningGroup[]
}

/** The values that the generated class of a type cannot give back, by the name of the property. */
export function judgeGeneratedRestoration({
  project,
  catalog,
  type,
  warnings,
}: GeneratedType): ReadonlyMap<string, readonly LostValue[]> {
  const emitters = Array.from(canonicalTypesOf(project.structure, catalog).emitterByIdentity.values())
  // If no emitter declares the type, `emission` is undefined, no group matches and the result is
  // an empty map.
  const emission = emitters.find(({ declarations }) =>
    declarations.some((declaration) => PackageTypeKey.equals(declaration, type)),
  )?.declaration
  const told = warnings
    .filter(({ packageId }) => packageId === emission?.packageId)
    .flatMap((group) => group.warnings)
    .flatMap((warning) => {
      const isOfType =
        warning.kind === 'binder' &&
        warning.owner.kind === 'domainType' &&
        warning.owner.typeId === emission?.domainTypeId
      return isOfType && isLostValue(warning.warning) ? [warning.warning] : []
    })
  // This kind names the property of the model, so its first letter is lowered to land under the
  // same key as warnings that carry `propertyName`.
  return Map.groupBy(told, (lost) =>
    lost.kind === 'unwrittenAssignment' ? lowerFirst(lost.modelProperty) : lost.propertyName,
  )
}
