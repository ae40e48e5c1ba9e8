import { expect, test } from 'vitest'
import { prepareDeployTemplatePreview } from '#core/deploy/template/preparation/template-preview.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog as catalog } from '#fixtures/real-catalog.ts'
import { type Accident, createTestClock, SimulatedDeployBackend } from '#fixtures/simulated-deployments.ts'
import { DeployAllEntries, type DeployAllEntry } from './deploy-entries.ts'
import { planDeployment } from './deploy-plan.ts'
import { deployAllActions } from './flow-actions.ts'
import { DeployAllFlowContext } from './flow-store.ts'

const project = buildProject(
  Object.fromEntries(
    ['items', 'shop', 'quests'].map((name) => [
      name,
      { masterData: { [name]: { model: 'guild/Namespace', bindings: { name: `static ${name}` } } } },
    ]),
  ),
)
for (const pkg of project) prepareDeployTemplatePreview({ project, catalog, pkg })

const HOUR_MS = 3_600_000

const ACCIDENTS: readonly Accident[] = [
  'lostAnswer',
  'late',
  'NETWORK',
  'TIMEOUT',
  'SERVICE_UNAVAILABLE',
  'AUTH_EXPIRED',
  'REQUEST_REJECTED',
]

/** The same numbers for the same seed. */
function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

const withNamespace = (yaml: string, name: string): string =>
  `${yaml}  Guild__Namespace__${name}:\n    Type: "KVX::Guild::Namespace"\n`

/** One deployment with accidents and colleagues, by a user who does whatever the dialogs offer. */
async function deployWithAccidents(seed: number) {
  const random = randomNumbers(seed)
  const isOneIn = (count: number) => random() * count < 1
  let isUnlucky = true
  const backend = new SimulatedDeployBackend({
    settleAfterReads: Math.floor(random() * 6),
    accidentOf: () => (isUnlucky && isOneIn(6) ? ACCIDENTS[Math.floor(random() * ACCIDENTS.length)] : undefined),
    fails: () => isUnlucky && isOneIn(8),
  })
  const { clock, jump } = createTestClock()
  const flow = new DeployAllFlowContext({
    account: backend.account,
    clock,
    catalog: () => catalog,
    captureOwner: () => ({ tabId: 'game', isActive: () => true }),
    readProject: async () => ({ project, gaps: [] }),
    schedule: async (compute) => compute(),
    rememberedTarget: () => ({ projectName: 'harbour', region: 'region-1' }),
    rememberTarget() {},
    noteArrival() {},
  })
  /** Namespaces that the user has seen as deleted before "Deploy". */
  const named = new Set<string>()
  function addAsColleague(): void {
    for (const { stackName, deployState } of flow.entries) {
      const stack = backend.stacks.get(stackName)
      if (deployState.status !== 'pending' || stack === undefined || stack.next !== undefined) continue
      backend.deploy(stackName, withNamespace(stack.yaml, `n${Math.floor(random() * HOUR_MS)}`))
    }
  }
  if (isOneIn(2)) backend.deploy('shop', withNamespace('Resources:\n', 'old'))
  const contradictions: string[] = []
  let known: readonly DeployAllEntry[] = []
  flow.store.subscribe(({ entries }) => {
    for (const entry of entries) {
      const earlier = known.find(({ packageId }) => packageId === entry.packageId)
      const isNews = earlier?.deployState !== entry.deployState
      if (isNews && !agrees(entry, backend)) contradictions.push(`${entry.stackName}: ${entry.deployState.status}`)
    }
    known = entries
  })
  const actions = deployAllActions(flow)
  actions.start({ kind: 'all' })
  for (let step = 0; step < 3000; step += 1) {
    // In the end all goes well, or no deployment would ever arrive.
    if (step === 300) isUnlucky = false
    await new Promise(setImmediate)
    const { phase, entries } = flow
    switch (phase.kind) {
      case 'authenticating':
        await actions.signIn({ email: 'mei@example.com', password: 'secret' })
        break
      case 'selectingProject':
        actions.selectProject({ projectName: 'harbour', region: 'region-1' })
        break
      case 'previewing': {
        const plan = planDeployment(entries)
        actions.setWarningsAcknowledged('all', true)
        if (plan.kind === 'ready') {
          for (const { item } of plan.losses) named.add(item.resourceName)
          if (isUnlucky && isOneIn(3)) addAsColleague()
          actions.confirmDeployAll()
        } else if (plan.kind === 'blocked' && plan.blocker.kind === 'notCompared') actions.refetchChangeSet('all')
        break
      }
      case 'stopped':
        if (phase.review !== null && entries.some(DeployAllEntries.isOpen) && isOneIn(2)) actions.continueDeploy()
        else actions.retryAndContinue()
        break
      case 'deploying':
        jump(isUnlucky && isOneIn(30) ? 8 * HOUR_MS : 0)
        break
      case 'completed':
        return {
          contradictions,
          deletedUnseen: backend.deleted.filter((name) => !named.has(name)),
          openSessions: backend.openSessions,
          isDeployed: entries.every(({ deployState }) => deployState.status === 'completed'),
        }
      default:
        jump()
    }
  }
  return expect.unreachable(
    `Seed ${seed} never ends: ${flow.phase.kind}, ${JSON.stringify(planDeployment(flow.entries))}`,
  )
}

/** Whether the backend has at this moment what the window says. */
function agrees({ stackName, deployState, preparation }: DeployAllEntry, backend: SimulatedDeployBackend): boolean {
  const stack = backend.stacks.get(stackName)
  if (deployState.status === 'failed') return stack?.lastEnd === 'failed' || backend.refusals.has(stackName)
  if (deployState.status !== 'completed') return true
  return stack?.lastEnd === 'applied' && preparation.kind === 'ready' && stack.yaml === preparation.template.yaml
}

test('whatever happens on the way, the window says of each package what the backend has, and what goes', async () => {
  for (let seed = 1; seed <= 1000; seed += 1) {
    expect({ seed, ...(await deployWithAccidents(seed)) }).toEqual({
      seed,
      contradictions: [],
      deletedUnseen: [],
      openSessions: 0,
      isDeployed: true,
    })
  }
})
