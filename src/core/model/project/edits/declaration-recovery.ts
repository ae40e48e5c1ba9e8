/*
 * Sorts what is wrong with one declaration into four lists: its own defects, defects it inherits,
 * unresolved references and unusable names. The scan over a whole project structure runs the same
 * sorting on each resolution of each package and keeps the ids for which at least one list is not
 * empty. Its answer is cached by the identity of the structure object, so it rests on that object
 * not changing once it has been asked about.
 */
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ProjectStructure } from '#core/model/project/project-structure.ts'
import type { PropertyIdConflict } from '#core/model/project/types/overlay-properties.ts'
import type { ResolvedType } from '#core/model/project/types/resolved-type.ts'
import { type TypeResolutionDiagnostic, typeResolutionsOf } from '#core/model/project/types/type-resolutions.ts'
import { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import { cachedCompute } from '#core/values/collections/identity-cache.ts'
import type { IdentifierFormatError } from '#core/values/errors/core-error.ts'
import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { DomainTypeName, PropertyName } from '#core/values/names/names.ts'
import type { Result } from '#core/values/result.ts'

type DiagnosticOf<Code> = Extract<TypeResolutionDiagnostic, { readonly code: Code }>

/** A name that no generated code can bear. */
type InvalidDeclarationName =
  | { readonly kind: 'domainTypeNameInvalid'; readonly domainTypeName: string }
  | { readonly kind: 'propertyNameInvalid'; readonly propertyId: PropertyId; readonly propertyName: string }
  | { readonly kind: 'singleEntryNameInvalid'; readonly rootDefinitionName: string }

/** What is wrong with a declaration, sorted by where it can be mended. */
type DeclarationRecovery = {
  /** In the declaration itself. */
  readonly ownDefects: readonly {
    readonly declaration: PackageTypeKey
    readonly defect: DiagnosticOf<'duplicateCanonicalOverlay' | 'propertyIdConflict'>
  }[]
  /** In a declaration on which it builds. */
  readonly inheritedDefects: readonly PropertyIdConflict[]
  readonly unresolved: readonly DiagnosticOf<'unresolved'>[]
  readonly invalidNames: readonly InvalidDeclarationName[]
}

/**
 * Healthy declarations have this shape too: the scan over the project passes in every resolution,
 * and one without problems gives four empty lists.
 */
type BrokenDeclaration = {
  readonly declaration: PackageTypeKey
  readonly diagnostics: readonly TypeResolutionDiagnostic[]
  readonly resolved: Pick<ResolvedType, 'name' | 'effectiveProperties' | 'fixedInstanceId'>
}

export function analyzeDeclarationRecovery({
  declaration,
  diagnostics,
  resolved,
}: BrokenDeclaration): DeclarationRecovery {
  // A property conflict names the declaration that hosts it. When that is the analysed one, the
  // conflict is its own; otherwise it is inherited, so one conflict never stands in both lists.
  const isOwnConflict = ({ hostDeclaration }: PropertyIdConflict) => PackageTypeKey.equals(hostDeclaration, declaration)
  return {
    ownDefects: diagnostics.flatMap((defect) => {
      // A doubled overlay counts as own without a look at its host, while an unresolved reference
      // is never own and goes to its separate list.
      const isOwn =
        defect.code === 'duplicateCanonicalOverlay' || (defect.code === 'propertyIdConflict' && isOwnConflict(defect))
      return isOwn ? [{ declaration, defect }] : []
    }),
    inheritedDefects: diagnostics
      .filter((diagnostic) => diagnostic.code === 'propertyIdConflict')
      .filter((conflict) => !isOwnConflict(conflict)),
    unresolved: diagnostics.filter((diagnostic) => diagnostic.code === 'unresolved'),
    invalidNames: invalidNamesOf(resolved),
  }
}

const inoperableInStructure = new WeakMap<ProjectStructure, ReadonlyMap<PackageId, ReadonlySet<DomainTypeId>>>()

/** By package, the declarations with which something is wrong, in themselves or in what they build on. */
export const collectInoperableDeclarations = ({
  structure,
}: Pick<Project, 'structure'>): ReadonlyMap<PackageId, ReadonlySet<DomainTypeId>> =>
  cachedCompute(inoperableInStructure, structure, () => {
    const resolutions = typeResolutionsOf(structure)
    // The test runs over the values of the analysis, whatever their names, so another list added
    // to the result type would count here by itself. A field without a length would be passed over
    // silently.
    const inoperableIn = ({ id }: PackageStructure): ReadonlySet<DomainTypeId> =>
      new Set(
        Array.from(resolutions.ofPackage(id))
          .filter(([, resolution]) =>
            Object.values(analyzeDeclarationRecovery(resolution)).some(({ length }) => length > 0),
          )
          .map(([typeId]) => typeId),
      )
    // Each package gets an entry, with an empty set when nothing is wrong in it, so a missing key
    // means that the package is not in the structure.
    return new Map(Array.from(structure, (pkg) => [pkg.id, inoperableIn(pkg)]))
  })

function invalidNamesOf({
  name,
  effectiveProperties,
  fixedInstanceId,
}: BrokenDeclaration['resolved']): readonly InvalidDeclarationName[] {
  // Only the kind `invalidName` adds an entry below; any other outcome adds nothing to the list.
  const fixedId = fixedInstanceId()
  return [
    ...(isUnchangedBy(DomainTypeName, name) ? [] : [{ kind: 'domainTypeNameInvalid', domainTypeName: name } as const]),
    ...effectiveProperties.ordered
      .filter((property) => !isUnchangedBy(PropertyName, property.name))
      .map(({ id, name: propertyName }) => ({ kind: 'propertyNameInvalid', propertyId: id, propertyName }) as const),
    ...(fixedId.kind === 'invalidName'
      ? [{ kind: 'singleEntryNameInvalid', rootDefinitionName: fixedId.rootDefinitionName } as const]
      : []),
  ]
}

/** A name that the check would trim or fold is not the one that stands in generated code. */
function isUnchangedBy(
  type: { readonly create: (text: string) => Result<string, IdentifierFormatError> },
  name: string,
): boolean {
  // Success alone is not enough, because the check may hand back a changed text. If it turned '
  // Gem ' into 'Gem', it would succeed, yet the two texts differ and the name counts as invalid.
  const created = type.create(name)
  return created.kind === 'success' && created.value === name
}
