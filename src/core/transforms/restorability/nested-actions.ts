import { ACTION_REQUEST_FIELD } from '#core/model/bindings/action-program.ts'
import { notRestorable, type RestorabilityVerdict } from './output-classes.ts'

/** A parameter that gets the actions of another transform, and what became of it. */
type ActionCarrier = {
  readonly carrierParameterName: string
  /** Whether the actions of the transform hold it where they can be read. */
  readonly outer: RestorabilityVerdict
  readonly isList: boolean
}

/** Whether a value comes back that goes through a transform inside an argument of another one. */
export function composeNestedRestorabilityOutcome(
  { carrierParameterName, outer, isList }: ActionCarrier,
  actionCount: number,
  nested: RestorabilityVerdict,
): RestorabilityVerdict {
  if (nested.verdict !== 'restorable') return nested
  const carrying = outer.verdict === 'restorable' ? outer.discriminator.branches : []
  const [carrier, ...otherCarriers] = carrying
  if (carrier?.kind !== 'read' || otherCarriers.length > 0) {
    return notRestorable(...outer.reasons, { kind: 'nestedCarrierNotCopied', carrierParameterName })
  }
  if (actionCount !== 1) return notRestorable({ kind: 'nestedActionCount', carrierParameterName, actionCount })
  const [value, ...otherValues] = nested.discriminator.branches
  if (value?.kind !== 'read' || otherValues.length > 0) {
    return notRestorable({ kind: 'nestedValueNotRead', carrierParameterName })
  }
  const action = isList ? [...carrier.path, '0'] : carrier.path
  const request = [...action, ACTION_REQUEST_FIELD]
  return {
    verdict: 'restorable',
    reasons: nested.reasons,
    discriminator: {
      branches: [
        {
          kind: 'read',
          actionName: carrier.actionName,
          fingerprint: [
            ...carrier.fingerprint,
            { path: [...action, 'action'], value: value.actionName },
            ...value.fingerprint.map((entry) => ({ ...entry, path: [...request, ...entry.path] })),
          ],
          path: [...request, ...value.path],
          readsEmbeddedRequest: true,
        },
      ],
    },
  }
}
