/*
 * Runs the deployment check on edits of one small project that both tests share. Each edit is a
 * copy of a stored resource with other bindings, so the project itself stays unchanged. One edit
 * goes wrong only once rows are turned into resources, the other lacks a required value.
 */
import { expect, test } from 'vitest'
import { ValueBindingCollection } from '#core/model/bindings/value-binding-collection.ts'
import { requirePackage } from '#core/model/project/project-package.ts'
import { staticValueBinding } from '#core/rows/binding-analysis/initial-bindings/binding-defaults.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { deployFindingsOfEdit } from './deploy-findings.ts'

/**
 * Offers is mounted on a type with two rows and takes its name from their code, so it yields the
 * distinct names a and b.
 */
const project = buildProject({
  game: {
    types: { Offer: { properties: { code: 'string' } } },
    rows: { Offer: { first: { code: 'a' }, second: { code: 'b' } } },
    masterData: {
      Trades: { model: 'exchange/Namespace', bindings: { name: 'static trades' } },
      Energy: { model: 'stamina/Namespace', bindings: { name: 'static energy' } },
      Hearts: {
        model: 'stamina/StaminaModel',
        parent: 'Energy',
        bindings: {
          name: 'static hearts',
          initialCapacity: 'static 5',
          recoverIntervalMinutes: 'static 5',
          isOverflow: 'static false',
        },
      },
      Offers: { model: 'exchange/RateModel', parent: 'Trades', mount: 'Offer', bindings: { name: 'Offer.code' } },
    },
  },
})

test('a draft is told what the deployment would find in it', () => {
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  // Failing here throws, which also rules out undefined for the lines below.
  const stored = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Offers')) ?? expect.fail('it is stored')
  const found = (edited: typeof stored) =>
    deployFindingsOfEdit({ project, pkg, catalog, stored, edited }).map(({ source }) => source)
  // A static name no longer differs by row: both rows yield "all", hence the duplicate key. The
  // stored version gives no finding, which shows that the edit causes it.
  const named = ValueBindingCollection.of([staticValueBinding(BindingParameterPath.trusted('name'), 'all')])
  expect(found({ ...stored, declaredBindings: named })).toMatchObject([{ cause: { error: { kind: 'duplicateKey' } } }])
  expect(found(stored)).toEqual([])
})

test('what a deployment refuses is an error in a draft, too', () => {
  const { pkg } = requirePackage(project, PackageId.trusted('game'))
  const stored = pkg.masterDataResources.get(MasterDataResourceId.trusted('md_Hearts')) ?? expect.fail('it is stored')
  const kept = stored.declaredBindings.toArray().filter(({ parameterName }) => parameterName !== 'initialCapacity')
  const edited = { ...stored, declaredBindings: ValueBindingCollection.of(kept) }
  // The array match also checks the length, so the missing capacity has to be the only finding.
  const missing = { tier: 'error', source: { issue: { kind: 'requiredPropertyMissing' } } }
  expect(deployFindingsOfEdit({ project, pkg, catalog, stored, edited })).toMatchObject([missing])
})
