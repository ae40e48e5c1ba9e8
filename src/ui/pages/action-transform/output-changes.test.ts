/*
 * Checks what choosing another action does to the resource and key fields of a direct output. The
 * fixture has a single Things model below a single Bag, one transform whose request is empty and
 * one that already fixes namespaceName. The tests call withChosenAction at position 0 through one
 * helper; as it returns a new transform, they can share the fixture and pass one result on to a
 * second choice.
 */
import { expect, test } from 'vitest'
import { requirePackage } from '#core/model/project/project-package.ts'
import { KvxActionName } from '#core/values/names/catalog-names.ts'
import { ActionTransformId, PackageId } from '#core/values/names/identifiers.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { withChosenAction } from './output-changes.ts'

const action = (name: string) => KvxActionName.trusted(`KvxInventory:${name}ByUserId`)
const [acquire, other] = [action('AcquireSimpleItems'), action('ConsumeSimpleItems')]

const project = buildProject({
  game: {
    masterData: {
      Bag: { model: 'inventory/Namespace', bindings: { name: 'static bag' } },
      Things: { model: 'inventory/SimpleInventoryModel', parent: 'Bag', bindings: { name: 'static things' } },
    },
    transforms: {
      open: { outputs: [{ action: acquire, request: {} }] },
      decided: { outputs: [{ action: acquire, request: { namespaceName: 'static mine' } }] },
    },
  },
})
const { pkg } = requirePackage(project, PackageId.trusted('game'))
/**
 * The fixture's short name gets the at_ prefix, so 'open' is looked up as at_open. A missing
 * transform fails right here, which also keeps undefined out of the return type.
 */
const transformOf = (name: string) =>
  pkg.actionTransforms.get(ActionTransformId.trusted(`at_${name}`)) ?? expect.fail('no transform')
const choose = (transform: ReturnType<typeof transformOf>, actionName: KvxActionName) =>
  withChosenAction(transform, 0, { actionName, project, pkg, catalog })

const things = { kind: 'local', resourceKind: 'masterData', resourceId: 'md_Things' }

test('a new action takes its keys from the only resource that has them, and another one keeps the resource', () => {
  const filled = choose(transformOf('open'), other)
  expect(filled.outputs).toMatchObject([{ actionName: other, resourceRef: things }])
  // Starts from the filled output, so this covers keeping a resource, not finding one.
  expect(choose(filled, acquire).outputs).toMatchObject([{ actionName: acquire, resourceRef: things }])
})

test('an action of another service has no use for the resource', () => {
  const filled = choose(transformOf('open'), other)
  const [output] = choose(filled, KvxActionName.trusted('KvxMission:ResetCounterByUserId')).outputs
  expect(output).not.toHaveProperty('resourceRef')
  expect(output).toMatchObject({ parameterMappings: expect.not.arrayContaining([{ kind: 'resourceKey' }]) })
})

// The fixture's 'static mine' arrives as a mapping of kind static with the value 'mine'.
test('what somebody has decided about a key stays', () => {
  const [output] = choose(transformOf('decided'), other).outputs
  expect(output).not.toHaveProperty('resourceRef')
  expect(output).toMatchObject({
    parameterMappings: expect.arrayContaining([{ kind: 'static', parameterName: 'namespaceName', value: 'mine' }]),
  })
})
