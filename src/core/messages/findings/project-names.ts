import type { Catalog } from '#core/catalog/catalog.ts'
import type { ModelCatalog, ModelProperty } from '#core/catalog/models/model-catalog.ts'
import { firstLine } from '#core/messages/labels/catalog-names.ts'
import { buildPackageDisplayNameLookup } from '#core/messages/labels/package-names.ts'
import { CatalogResourceDisplayLabeler } from '#core/messages/labels/resource-labels.ts'
import type { Language } from '#core/messages/language.ts'
import type { Translate } from '#core/messages/translator.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Project } from '#core/model/project/project.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { structureTypeIndexOf } from '#core/model/project/types/type-index.ts'
import type { PackageTypeKey } from '#core/model/references/package-type-key.ts'
import type { ResourceId } from '#core/model/references/parent-ref.ts'
import { cachedComputeWeakChain, WeakChainCache } from '#core/values/collections/identity-cache.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { createFindingNames, type FieldHolder, type FindingNames, type NameLookups } from './finding-names.ts'
import { nearestNameAt } from './nearest-names.ts'

/** The window uses its language and the catalog's words, commands what stands in the files. */
type Reader =
  | { readonly reader: 'window'; readonly catalog: Catalog; readonly language: Language }
  | { readonly reader: 'commands'; readonly catalog?: Catalog }

type NamedProject = Reader & { readonly project: Project; readonly t: Translate }

const WORDS = { window: 'catalog', commands: 'files' } as const

const remembered = new WeakChainCache<FindingNames>()

/** The same names until something other than a row changes, or the language. */
export const findingNamesOf = (named: NamedProject): FindingNames => {
  const { project, t, catalog } = named
  const inputs = catalog === undefined ? [project.structure, t] : [project.structure, t, catalog]
  return cachedComputeWeakChain(remembered, inputs, named.reader, () => createFindingNames(t, lookupsOf(named)))
}

function lookupsOf(named: NamedProject): NameLookups {
  const { project, t, reader } = named
  const { structure } = project
  const isAdded = (packageId: PackageId): boolean => {
    const source = structure.get(packageId)?.source
    return source !== undefined && !PackageSource.isProject(source)
  }

  const typeName = ({ packageId, domainTypeId }: PackageTypeKey): string | undefined => {
    const pkg = structure.get(packageId)
    const naming = pkg && structureTypeIndexOf(structure).resolveClosureTypeNaming(pkg, domainTypeId)
    if (naming?.kind === 'hosted') return naming.declaration.name
    return naming?.kind === 'closureDefinition' ? naming.definition.domainType.name : undefined
  }

  const resourceAt = (packageId: PackageId, resourceId: ResourceId) => {
    const pkg = structure.get(packageId)
    const resources = pkg && [...pkg.masterDataResources, ...pkg.userDataResources]
    return resources?.find(({ id }) => id === resourceId)
  }

  return {
    isAdded,
    package: buildPackageDisplayNameLookup(
      Array.from(structure.values(), ({ id, name, display }) => ({
        id,
        name,
        display,
        isEditable: reader === 'commands' || !isAdded(id),
      })),
      reader === 'window' ? named.language : 'en',
    ),
    type: typeName,
    resource(packageId, resourceId) {
      const resource = resourceAt(packageId, resourceId)
      if (resource === undefined) return undefined
      const label = named.catalog
        ? CatalogResourceDisplayLabeler.of(
            requirePackage(project, packageId),
            named.catalog,
            t,
            WORDS[reader],
          )(resource).label
        : resource.location.modelName
      return reader === 'window' ? label : `${label} (${resourceId})`
    },
    transform: (packageId, transformId) => structure.get(packageId)?.actionTransforms.get(transformId)?.name,
    uiComponent(packageId, definitionId) {
      const target = structure.get(packageId)?.uiComponents.get(definitionId)?.target
      return target && typeName({ packageId, domainTypeId: target.hostTypeId })
    },
    nearest: ({ subject, ...place }) =>
      named.catalog && nearestNameAt({ subject, ...place }, structure.get(subject.packageId), named.catalog),
    field(holder: FieldHolder, path) {
      if (named.reader === 'commands') return undefined
      const { catalog, language } = named
      const location =
        'modelName' in holder
          ? holder
          : 'resourceId' in holder && resourceAt(holder.packageId, holder.resourceId)?.location
      const field = location && fieldAt(catalog.getModelFor(location), path, catalog)
      return field ? firstLine(field.description, language) : undefined
    },
  }
}

/** Also a field inside another one, but none inside an element of a list: its name would not say which element. */
function fieldAt(model: ModelCatalog | undefined, path: string, catalog: Catalog): ModelProperty | undefined {
  const [first = '', ...inner] = path.split('.')
  const ref = inner.length === 0 ? undefined : model?.getModelRef(first)?.ref
  if (ref === undefined) return inner.length === 0 ? model?.getProperty(first) : undefined
  return fieldAt(catalog.getModel(ref.targetService, ref.targetModel), inner.join('.'), catalog)
}
