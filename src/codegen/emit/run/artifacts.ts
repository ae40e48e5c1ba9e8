import type { GeneratedFile, TypeOwner } from '#codegen/csharp-text/generated-file.ts'
import type { CanonicalTypes } from '#core/model/canonical-types/canonical-types.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { GeneratedProjectArtifacts } from './generation-outcome.ts'
import type { DistinctFiles } from './same-files.ts'

/** Under which declaration each type gets its class. */
export const emissionsOf = (
  { emitterByIdentity }: CanonicalTypes,
  { originals }: Pick<DistinctFiles, 'originals'>,
): ReadonlyMap<string, PackageTypeKey> =>
  new Map(
    Array.from(emitterByIdentity.values()).flatMap(({ declaration, declarations }) => {
      const emission = originals.get(PackageTypeKey.toKeyString(declaration)) ?? declaration
      return declarations.map((one) => [PackageTypeKey.toKeyString(one), emission] as const)
    }),
  )

/** The declaration under which the type is generated, which may be one of another package; nothing for no class. */
export const resolveDeclarationEmission = (
  { emissionByDeclaration }: GeneratedProjectArtifacts,
  type: PackageTypeKey,
): PackageTypeKey | undefined => emissionByDeclaration.get(PackageTypeKey.toKeyString(type))

/** The files of one type, with those of the lists inside it. */
export function typePreviewFiles(artifacts: GeneratedProjectArtifacts, type: PackageTypeKey): readonly GeneratedFile[] {
  const { packages } = artifacts
  const emission = resolveDeclarationEmission(artifacts, type)
  const output = packages.find(({ packageId }) => packageId === emission?.packageId)
  if (emission === undefined || output === undefined) return []
  const declarationOf = (owner: TypeOwner): PackageTypeKey | undefined =>
    owner.kind === 'domainType'
      ? { packageId: output.packageId, domainTypeId: owner.typeId }
      : resolveDeclarationEmission(artifacts, owner.hostType)
  return output.files.filter(({ owner }) => {
    const declaration = owner.kind === 'type' ? declarationOf(owner.type) : undefined
    return declaration !== undefined && PackageTypeKey.equals(declaration, emission)
  })
}
