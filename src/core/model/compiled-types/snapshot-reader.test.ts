/*
 * Checks that a reader made from a project serves both the project's own packages and edited
 * revisions of them, each with the right types, and that asking for an undeclared type fails with
 * a telling message.
 */
import { expect, test } from 'vitest'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { largeProject, largeProjectType, withPriceRenamed } from '#fixtures/large-project.ts'
import { DomainTypeSnapshotReader } from './snapshot-reader.ts'

const type = largeProjectType(4, 2)
const packageOf = (project: Project): Package => {
  const pkg = project.getPackage(type.packageId)
  if (pkg === undefined) throw new Error('the project has the package')
  return pkg
}

test('a draft is read with its own types, the held package with those of the project', () => {
  const project = largeProject({ packages: 4, types: 12, rows: 12 })
  // The draft is taken out of a second project with the rename, while the reader below is made
  // from the first and is never given the second.
  const draft = packageOf(withPriceRenamed(project, type, 'cost'))
  const reader = DomainTypeSnapshotReader.forStructure(project)
  const priceNameIn = (pkg: Package) => {
    const { snapshotReader, project: readProject } = reader.scopeFor(pkg)
    const { resolved } = DomainTypeSnapshotReader.require(snapshotReader, packageOf(readProject), type.domainTypeId)
    // The property is found by its position, since its name is what differs between the two
    // packages.
    return resolved.effectiveProperties.ordered[3]?.name
  }
  expect([priceNameIn(packageOf(project)), priceNameIn(draft)]).toEqual(['price', 'cost'])
  // Identity matters here and not mere equality, because this reader serves as a cache key.
  expect(reader.scopeFor(packageOf(project)).snapshotReader).toBe(reader.snapshotReaderIdentity)
})

test('a type that the package does not declare breaks an invariant', () => {
  const project = largeProject({ packages: 4, types: 12, rows: 12 })
  const reader = DomainTypeSnapshotReader.forStructure(project)
  expect(() => DomainTypeSnapshotReader.require(reader, packageOf(project), DomainTypeId.trusted('dt_Gone'))).toThrow(
    'package p4 declares no type dt_Gone',
  )
})
