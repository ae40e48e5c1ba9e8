import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { DomainTypeId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { visibleReferenceTargets } from './visible-targets.ts'

const project = buildProject({
  base: { types: { Item: {} }, rows: { Item: { sword: {}, bow: {} } } },
  event: { on: ['base'], rows: { 'base.Item': { lamp: {} } }, changes: { 'base.Item': { bow: 'hidden' } } },
  apart: {},
})

test.each([
  ['event', ['sword', 'lamp']],
  ['base', ['sword', 'bow']],
  ['apart', []],
])('%s may refer to the rows that it sees', (id, ids) => {
  const { pkg } = requirePackage(project, PackageId.trusted(id))
  const targets = visibleReferenceTargets({
    pkg,
    project,
    targetTypeId: DomainTypeId.trusted('dt_Item'),
    declaringPackageId: pkg.id,
    view: 'package',
  })
  expect(targets.candidateIds()).toEqual(ids)
})
