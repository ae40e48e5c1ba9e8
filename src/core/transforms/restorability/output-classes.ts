import type { ActionTransformDirectOutput } from '#core/model/action-transforms/transform-output.ts'
import type { ExternalResourceRef } from '#core/model/references/resource-ref.ts'
import { type FingerprintEntry, requestPathOf } from '#core/transforms/requests/output-fingerprints.ts'
import type { StaticValue } from '#core/values/json/static-value.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'

/** Tells an action by its name and by values that its request always has. */
export type ActionDiscriminator = { readonly actionName: string; readonly fingerprint: readonly FingerprintEntry[] }

/** One way to get a value back out of an action that the backend stores. */
export type RestoreBranch = ActionDiscriminator &
  (
    | {
        readonly kind: 'read'
        /** Where the value lies in the request. */
        readonly path: readonly string[]
        /** It lies in the request of an action inside this one. */
        readonly readsEmbeddedRequest: boolean
      }
    /** An action that matches says the value by being there. */
    | { readonly kind: 'implied'; readonly impliedSourceValue: StaticValue }
  )

/** Why a value does not come back from the actions into which it was written. */
export type RestorabilityReason =
  /** Without a name it is so in each action. */
  | { readonly kind: 'replacedByStatic'; readonly actionName?: string }
  | { readonly kind: 'replacedByMapping'; readonly actionName?: string; readonly mappingKind: string }
  | {
      /** "sentTwice": where each action is read as a row, some row has several. */
      readonly kind: 'overlappingFingerprints' | 'fieldTypeDiffers' | 'notAlwaysSent' | 'sentTwice'
      readonly actionName: string
    }
  /** Where nothing replaces the actions of the rows, the game could take one of those for another. */
  | { readonly kind: 'storedActionsFirst' }
  /** The action belongs to a row below, and the game looks for values of that row alone. */
  | { readonly kind: 'takenFromAbove' }
  | { readonly kind: 'nestedCarrierNotCopied' | 'nestedValueNotRead'; readonly carrierParameterName: string }
  | { readonly kind: 'nestedActionCount'; readonly carrierParameterName: string; readonly actionCount: number }
  | {
      readonly kind: 'arrayCompetition'
      readonly competitor: ExternalResourceRef
      readonly competitorRole: 'source' | 'sibling'
      readonly competition: 'unresolved' | 'overlapping'
    }

/** "restorable": for every row that can be sent, reading gives the value of the row. */
export type RestorabilityVerdict =
  | {
      readonly verdict: 'restorable'
      readonly reasons: readonly RestorabilityReason[]
      /** Each knows its own actions, so that their order does not matter. */
      readonly discriminator: { readonly branches: readonly RestoreBranch[] }
    }
  | { readonly verdict: 'notRestorable' | 'ambiguous'; readonly reasons: readonly RestorabilityReason[] }

export const notRestorable = (...reasons: readonly RestorabilityReason[]): RestorabilityVerdict => ({
  verdict: 'notRestorable',
  reasons,
})

/** What an output tells of the argument of a parameter. */
type OutputClass =
  | {
      readonly mode: 'read'
      readonly fieldName: BindingParameterPath
      readonly requestFieldPath: readonly string[]
    }
  | { readonly mode: 'implied'; readonly impliedValue: StaticValue }
  | { readonly mode: 'none' }

export function classifyOutput(
  { parameterMappings, conditions }: Pick<ActionTransformDirectOutput, 'parameterMappings' | 'conditions'>,
  parameterName: string,
): OutputClass {
  const read = parameterMappings.find(
    (mapping) => mapping.kind === 'parameter' && mapping.sourceParameter === parameterName,
  )
  if (read !== undefined) {
    const { parameterName: fieldName } = read
    return { mode: 'read', fieldName, requestFieldPath: requestPathOf(fieldName) }
  }
  const implying = conditions.find(
    ({ sourceParameter, operator, value }) =>
      sourceParameter === parameterName && operator === 'eq' && value !== null && value !== undefined,
  )
  return implying === undefined ? { mode: 'none' } : { mode: 'implied', impliedValue: implying.value }
}

const placeOf = ({ path }: FingerprintEntry): string => path.join('\0')

/** Whether one stored action could be taken for either of the two. */
export function haveOverlap(one: ActionDiscriminator, other: ActionDiscriminator): boolean {
  if (one.actionName !== other.actionName) return false
  const values = new Map(one.fingerprint.map((entry) => [placeOf(entry), entry.value]))
  return other.fingerprint.every((entry) => (values.get(placeOf(entry)) ?? entry.value) === entry.value)
}

export const branchKeyOf = ({ actionName, fingerprint }: ActionDiscriminator): string =>
  JSON.stringify([actionName, fingerprint.map(({ path, value }) => [path, value])])

/** Whether each action that tells the value can be told from all others; adds the first pair for which that is not so. */
export function checkRecoveringDistinctAmongReachable(
  recovering: ReadonlySet<ActionDiscriminator>,
  reachable: readonly ActionDiscriminator[],
  reasons: RestorabilityReason[],
): boolean {
  for (const [index, one] of reachable.entries()) {
    const other = reachable
      .slice(index + 1)
      .find((later) => (recovering.has(one) || recovering.has(later)) && haveOverlap(one, later))
    if (other === undefined) continue
    reasons.push({ kind: 'overlappingFingerprints', actionName: one.actionName })
    return false
  }
  return true
}
