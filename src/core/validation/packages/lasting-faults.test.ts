import { expect, test } from 'vitest'
import { EditablePackage, editablePackageFromPackage } from '#core/model/packages/editable-package.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import { MasterDataResourceId, PackageId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { DEPLOY_PROBLEMS } from '#fixtures/findings/declaration-samples.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { storedMasterData } from '#fixtures/short-form/resources.ts'
import type { Fault } from './findings.ts'
import { lastingFaults } from './lasting-faults.ts'
import { collectPackageValidationDetails } from './package-details.ts'

test('what a deployment found is not told of a resource that has got one below it since, nor that one is missing there', () => {
  const project = buildProject({
    game: {
      masterData: {
        Quests: { model: 'quest/Namespace', bindings: { name: 'static quests' } },
        Group: { model: 'quest/QuestGroupModel', parent: 'Quests', bindings: { name: 'static main' } },
        Events: { model: 'quest/Namespace', bindings: { name: 'static events' } },
        Season: { model: 'quest/QuestGroupModel', parent: 'Events', bindings: { name: 'static season' } },
      },
    },
  })
  const pkg = project.getPackage(PackageId.trusted('game')) ?? expect.fail('no package')
  const [ofGroup] = collectPackageValidationDetails({ project, pkg, catalog }).ofDeployment
  if (ofGroup === undefined) expect.fail('The empty group is not told')
  const resourceId = MasterDataResourceId.trusted('md_Season')
  const season: FindingPlace = { subject: { kind: 'masterDataResource', packageId: pkg.id, resourceId } }
  const ofSeason: Fault = {
    family: 'deployment',
    subject: season.subject,
    tier: 'error',
    source: { cause: { kind: 'emptyCells', neededAt: season }, place: season, rowPlaces: [] },
  }
  const holder = { packageId: pkg.id, resourceId: MasterDataResourceId.trusted('md_Group') }
  const source = { ...DEPLOY_PROBLEMS.missingTargets, holder }
  const missingQuest = { family: 'masterData', subject: ofSeason.subject, tier: 'warning', source } as const
  const ofDeployment: readonly Fault[] = [ofGroup, ofSeason, missingQuest]
  const subjectsOf = (faults: readonly Fault[]) =>
    faults.map(({ subject }) => 'resourceId' in subject && subject.resourceId)
  expect(subjectsOf(ofDeployment)).toEqual(['md_Group', 'md_Season', 'md_Season'])

  const quest = { model: 'quest/QuestModel', parent: 'Group.quests.0', bindings: { name: 'static first' } }
  const added = Result.unwrap(MasterDataResource.restore(storedMasterData('First', quest, 'game')))
  const editable = Result.unwrap(editablePackageFromPackage(pkg))
  const edited = Result.unwrap(EditablePackage.addMasterDataResource(editable, added))
  expect(lastingFaults(ofDeployment, pkg, edited)).toEqual([ofSeason])
  expect(lastingFaults(ofDeployment, pkg, pkg)).toBe(ofDeployment)
})
