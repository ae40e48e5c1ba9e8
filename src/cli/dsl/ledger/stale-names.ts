import type { IdLedger } from './id-ledger.ts'
import {
  OTHER_RENAMES_STEP,
  packageRenameSteps,
  pasteStep,
  renameAdvice,
  renameStep,
  staleAdvice,
  writeLedgerHint,
} from './ledger-advice.ts'
import type { LedgerMismatch } from './ledger-mismatch.ts'
import { outerTokenOf, parseLedgerToken } from './ledger-tokens.ts'
import { pairRenamedTokens, possibleNames } from './rename-pairs.ts'

type Names = {
  readonly ledger: IdLedger
  /** The tokens that the script has now. */
  readonly drawnIds: ReadonlyMap<string, string>
  readonly writeLedger: boolean
  /** What the project calls the package, if it has it. */
  readonly packageInProject: string | undefined
}

/** Types, properties, rows and transforms that the ledger has and the script lacks: only people know which were renamed. */
export function staleNames({ ledger, drawnIds, writeLedger, packageInProject }: Names): LedgerMismatch | undefined {
  const { random } = ledger
  const stale = [...random].filter(([token]) => !drawnIds.has(token))
  if (stale.length === 0) return undefined
  const renames = pairRenamedTokens(random, drawnIds)
  const namesNow = possibleNames(random, drawnIds, renames)
  const partners = new Set(renames.values())
  const added = [...drawnIds.keys()].filter((token) => !random.has(token) && !partners.has(token))

  // What a type or list is called stands in the tokens of all that is in it, so that one step serves them all.
  const groups = Map.groupBy(stale, ([token]) => outermostStale(token, drawnIds))
  // What is in something renamed is told once that has its new name, because it may have another one as well.
  const gone = Array.from(groups).flatMap(([token, inside]) => (renames.has(token) ? [] : inside))
  const isAlone = (token: string): boolean => groups.get(token)?.length === 1
  const renameSteps = Array.from(groups.keys()).flatMap((token) => {
    const partner = renames.get(token)
    if (partner !== undefined) return isSameName(token, partner) ? [] : [renameStep(token, partner)]
    // Somebody may have moved the id of a type, and not yet those of what is in it.
    const isElsewhere = !random.has(token) && !ledger.retired.has(token)
    const mayBeRenamed = isElsewhere || (!isAlone(token) && namesNow(token).length > 0)
    return mayBeRenamed ? [renameStep(token, undefined)] : []
  })

  const outermostFirst = stale.toSorted(([a], [b]) => Number(groups.has(b)) - Number(groups.has(a)))
  return {
    problems: [
      ...outermostFirst.flatMap(([token, id]) => {
        const partner = renames.get(token)
        return partner === undefined ? [] : [renameAdvice(token, partner, id)]
      }),
      ...outermostFirst.flatMap(([token]) => (renames.has(token) ? [] : [staleAdvice(token, namesNow(token))])),
      ...(writeLedger ? [] : added.map((token) => `random token ${token} is new to the ledger`)),
    ],
    hint: !writeLedger && added.length > 0 ? writeLedgerHint(renames.size > 0) : undefined,
    steps: [
      ...renameSteps,
      ...packageRenameSteps(renames, packageInProject),
      ...(added.length > 0 && gone.some(([token]) => isAlone(token)) ? [OTHER_RENAMES_STEP] : []),
      ...pasteStep('For what is gone for good, and was not renamed', 'retired', ledger, gone),
    ],
    // With a type, a list or the package, the ids of resources and UI components would change, and are recorded.
    hasNewEntries:
      added.length > 0 ||
      stale.some(([token]) => {
        const partner = renames.get(token)
        const isType = parseLedgerToken(token)?.kind === 'type'
        return isType || !isAlone(token) || partner === undefined || isSameName(token, partner)
      }),
  }
}

function outermostStale(token: string, current: ReadonlyMap<string, string>): string {
  const parsed = parseLedgerToken(token)
  const outer = parsed && outerTokenOf(parsed)
  return outer === undefined || current.has(outer) ? token : outermostStale(outer, current)
}

/** A row whose package has another id, which has a step of its own. */
const isSameName = (token: string, partner: string): boolean =>
  parseLedgerToken(token)?.name === parseLedgerToken(partner)?.name
