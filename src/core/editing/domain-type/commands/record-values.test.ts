/*
 * Follows values inside inline records when their property is retyped or deleted. One project
 * holds sizes in five places in base and once in event; valuesIn and told reduce an edited project
 * to the sizes still stored and the findings that matter. The project returned by
 * afterPackageCommands feeds the next step, so the deletion in base comes before the cleanup in
 * event.
 */
import { expect, test } from 'vitest'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { Project } from '#core/model/project/project.ts'
import { analyzePropertyDeletionImpact } from '#core/validation/deletion/property-deletion.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { buildProject, type ShortProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { removeOldValuesInPackage, removePropertyInPackage, updatePropertyInPackage } from './properties.ts'

const base = PackageId.trusted('base')
const typeId = DomainTypeId.trusted('dt_Look')
const propertyId = PropertyId.trusted('prop_size')
const gift = { packageId: PackageId.trusted('event'), domainTypeId: DomainTypeId.trusted('dt_Gift') }

const asset = (type: string) => ({ type, bindingHint: 'assetDelivery' })
/**
 * Keep sizes to one digit: the pattern in valuesIn matches a single digit, so the number 12 would
 * be read as 1.
 */
const look = (size: unknown) => ({ prop_size: size, prop_name: 'a' })

/** Records in cells, in lists, in elements of lists and in other records; also in another package. */
const project: ShortProject = {
  base: {
    types: {
      Look: { properties: { size: asset('int32'), name: asset('string') } },
      Frame: { properties: { look: asset('inline Look') } },
      Item: {
        properties: {
          look: asset('inline Look'),
          looks: 'inline Look[]',
          frame: asset('inline Frame'),
          parts: { elements: { look: 'inline Look' } },
        },
      },
    },
    rows: {
      Item: {
        sword: {
          look: look(5),
          looks: [look(6), look(7)],
          frame: { prop_look: look(8) },
          parts: [{ look: look(9) }],
        },
      },
    },
  },
  event: {
    on: ['base'],
    types: { Gift: { properties: { look: asset('inline base.Look') } } },
    rows: { Gift: { horn: { look: look(3) } } },
  },
}

/** What stands in the records of each package. */
const valuesIn = (edited: Project) =>
  Array.from(edited, (pkg) =>
    packageToSnapshotDto(pkg).authoredInstances.flatMap(({ values }) =>
      Array.from(JSON.stringify(values).matchAll(/"prop_size":("?\d"?)/g), ([, size]) => size),
    ),
  )

/** Errors, and values of properties that no longer exist. */
const told = (edited: Project): readonly string[] =>
  Array.from(edited, (pkg) => collectPackageValidationDetails({ pkg, project: edited, catalog }))
    .flatMap(({ subjects, findingsOf }) => subjects.flatMap(findingsOf))
    .flatMap(({ tier, subject, source }) => {
      // Sources without this field count as naming no property, so their findings pass the next
      // line only as errors.
      const absent = 'removableProperties' in source ? source.removableProperties : []
      return tier === 'error' || absent.length > 0 ? [[tier, subject.packageId, ...absent].join(' ')] : []
    })

test('a value in records goes along into another type, and goes with its property', () => {
  const before = buildProject(project)
  expect([valuesIn(before), told(before)]).toEqual([[['5', '6', '7', '8', '9'], ['3']], []])

  const retype = updatePropertyInPackage({ typeId, propertyId, update: { type: PropertyType.primitive('string') } })
  const retyped = afterPackageCommands(before, 'base', retype)
  // The quotes are part of the match and tell the converted text "5" from the number 5. The
  // command runs in base, yet the 3 in event is converted too.
  expect([valuesIn(retyped), told(retyped)]).toEqual([[['"5"', '"6"', '"7"', '"8"', '"9"'], ['"3"']], []])

  const deleted = afterPackageCommands(before, 'base', removePropertyInPackage({ typeId, propertyId }))
  // Unlike retyping, deletion stops at the package: base loses its five sizes, while event keeps
  // its 3 and gets a warning that names prop_size.
  expect([valuesIn(deleted), told(deleted)]).toEqual([[[], ['3']], ['warning event prop_size']])
  // The cleanup names Gift, the type in event whose cell holds the record, not Look.
  const cleaned = afterPackageCommands(deleted, 'event', removeOldValuesInPackage(gift))
  expect([valuesIn(cleaned), told(cleaned)]).toEqual([[[], []], []])
  // Rows are counted, not values: the five sizes in base all stand in the row sword, so the count
  // is 1.
  const impact = analyzePropertyDeletionImpact({ project: before, catalog, packageId: base, typeId, propertyId })
  expect(impact).toMatchObject({ value: { inPackage: { rowCount: 1 }, dependents: [{ rowCount: 1 }] } })
})

test('a value that an extension still describes stays in records', () => {
  // The overlay in event declares size again on top of base.Look, which keeps the property
  // described after base drops it.
  const overlays = { Look: { of: 'base.Look', properties: { size: asset('int32') } } }
  const before = buildProject({ ...project, event: { ...project.event, overlays } })
  const deleted = afterPackageCommands(before, 'base', removePropertyInPackage({ typeId, propertyId }))
  // Both packages are compared, so the sizes in base's own records must stay as well.
  expect(valuesIn(deleted)).toEqual(valuesIn(before))
})
