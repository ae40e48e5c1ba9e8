import type { IdLedger } from './id-ledger.ts'
import {
  CORRECTION_STEP,
  lostIdAdvice,
  needlessAdvice,
  otherNameAdvice,
  overrideAdvice,
  pasteStep,
  SEVERAL_RENAMES_STEP,
  writeLedgerHint,
} from './ledger-advice.ts'
import type { LedgerMismatch } from './ledger-mismatch.ts'
import type { NewEntries } from './new-ids.ts'
import type { OtherNames } from './other-names.ts'

type Ids = {
  /** What is wrong with the names in the script, and with ids that two things have. */
  readonly faults: readonly string[]
  /** As it stands in the file. */
  readonly read: IdLedger
  /** Without the overrides that nothing needs any more. */
  readonly ledger: IdLedger
  readonly added: NewEntries
  readonly otherNames: OtherNames
  /** What the project has and the ledger lacks, by token. */
  readonly unrecordedIds: ReadonlyMap<string, string>
  /** Tokens of the things whose ids follow from names, by these ids. */
  readonly defaults: ReadonlyMap<string, string>
  readonly current: ReadonlySet<string>
  readonly writeLedger: boolean
}

/** What is left to settle once the ledger has all names of types, properties, rows and transforms. */
export function unsettledIds(ids: Ids): LedgerMismatch {
  const { ledger, added, unrecordedIds, current, writeLedger } = ids
  const { renamed, ids: keptIds } = ids.otherNames
  const gone = [...ledger.deterministicOverrides].filter(([token, id]) => !current.has(token) && !keptIds.has(id))
  const toCorrect = [
    ...ids.faults,
    ...[...ledger.random, ...ledger.deterministicOverrides].flatMap(([token, id]) => {
      const lost = unrecordedIds.get(token)
      return lost === undefined ? [] : [lostIdAdvice(token, id, lost)]
    }),
    ...needlessEntries(ids),
  ]
  const toRecord = writeLedger ? [] : entriesToRecord(ids)
  return {
    problems: [
      ...toCorrect,
      ...gone.map(([token]) => `deterministic override token ${token} is not current; move it to retired`),
      ...renamed.map(otherNameAdvice),
      ...toRecord,
    ],
    hint: !writeLedger && added.random.length > 0 ? writeLedgerHint(false) : undefined,
    steps: [
      ...(toCorrect.length > 0 ? [CORRECTION_STEP] : []),
      ...pasteStep(
        'For what was only renamed',
        'deterministicOverrides',
        ids.read,
        renamed.flatMap(({ id, missing: [token], isOnlyOne }) => (isOnlyOne ? [[token, id] as const] : [])),
      ),
      ...(renamed.some(({ isOnlyOne }) => !isOnlyOne) ? [SEVERAL_RENAMES_STEP] : []),
      ...pasteStep('For what is gone for good, and was not renamed', 'retired', ledger, [
        ...gone,
        ...renamed.flatMap(({ stale, id, isOnlyOne }) => (isOnlyOne ? [] : [[stale, id] as const])),
      ]),
    ],
    hasNewEntries: renamed.length > 0 || toRecord.length > 0,
  }
}

/** What --write-ledger settles by itself. */
const entriesToRecord = ({ read, added, unrecordedIds, defaults, current }: Ids): readonly string[] => [
  ...added.random.map(([token]) => `random token ${token} is new to the ledger`),
  ...added.deterministicOverrides.map((entry) => overrideAdvice(entry, unrecordedIds.get(entry[0]))),
  ...[...read.deterministicOverrides]
    .filter(([token, id]) => !current.has(token) && defaults.has(id))
    .map(([token, id]) => needlessAdvice(token, id)),
]

/** Entries for ids that follow from names as they are. */
const needlessEntries = ({ ledger: { deterministicOverrides, retired }, defaults }: Ids): readonly string[] =>
  Array.from(defaults).flatMap(([id, token]) => {
    const override = deterministicOverrides.get(token)
    if (override === id) return [`deterministic override ${token} is redundant; remove it`]
    return override === undefined && retired.get(token) === id
      ? [`${token} is retired, and is back with its old id ${id}; remove it from retired to use the id again`]
      : []
  })
