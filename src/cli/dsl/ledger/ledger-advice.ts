import type { IdLedger, LedgerSection } from './id-ledger.ts'
import { outerTokenOf, parseLedgerToken, type RandomTokenKind } from './ledger-tokens.ts'
import type { OtherName } from './other-names.ts'
import type { TokenAndId } from './project-ids.ts'

// What a refused build says, and how to keep each id. Whoever follows it loses none.

const NOUNS: Readonly<Record<RandomTokenKind, string>> = {
  type: 'domain type',
  property: 'property',
  row: 'row',
  transform: 'action transform',
}

/** Two things cannot be told apart that the script gives one name. */
export function repeatedNameProblem(token: string): string {
  const { kind, scope, name } = parseLedgerToken(token) ?? { kind: 'type', scope: '', name: token }
  if (kind !== 'row') return `two ${NOUNS[kind]}s have the name ${name}`
  const [, typePart = '']: readonly string[] = JSON.parse(scope)
  return `two rows of ${parseLedgerToken(typePart)?.name ?? typePart} have the id ${name}`
}

export function renameAdvice(stale: string, missing: string, id: string): string {
  const noun = NOUNS[parseLedgerToken(stale)?.kind ?? 'type']
  const [quotedStale, quotedMissing, quotedId] = [stale, missing, id].map((text) => JSON.stringify(text))
  return (
    `random token ${stale} is not current and ${missing} is missing, which looks like a rename: to keep the ${noun}'s ` +
    `identity, move its id ${quotedId} from ${quotedStale} to ${quotedMissing} in "random", and ` +
    `build without --write-ledger. Only if the ${noun} was removed and another added, move ` +
    `${quotedStale} and its id from "random" to "retired" instead, then build with --write-ledger, which records a new ` +
    `id for ${missing}`
  )
}

/** Among hundreds of new rows nobody finds the one that was renamed. */
const MOST_NAMES = 5

export function staleAdvice(token: string, namesNow: readonly string[]): string {
  const names = namesNow.length > 0 && namesNow.length <= MOST_NAMES ? `, which may be ${namesNow.join(' or ')}` : ''
  return `random token ${token} is not current; move it to retired, or, if it was renamed, move its id to the new token${names}`
}

export const otherNameAdvice = ({ stale, id, missing }: OtherName): string =>
  `deterministic token ${stale} is not current, and may be called ${missing.join(' or ')} now: to keep its id ${id}, add ` +
  'that with the new token to "deterministicOverrides". Only if it was removed, and something else added, add it with ' +
  'the old one to "retired"'

export const overrideAdvice = ([token, id]: TokenAndId, idInProject: string | undefined): string =>
  `deterministic override ${token} is new to the ledger: ` +
  (id === idInProject
    ? `the project has the id ${id} there, which would change: --write-ledger keeps it`
    : 'what had this name before has kept its id: --write-ledger records another one')

/** It would count again for whatever gets this name next. */
export const needlessAdvice = (token: string, id: string): string =>
  `deterministic override ${token} is not current, and its id ${id} follows from a name again: --write-ledger removes it`

/** For a ledger that was damaged, or merged from another branch than the package. */
export const lostIdAdvice = (token: string, id: string, lost: string): string =>
  `${token} has the id ${id} in the ledger, but ${lost} in the project: write ${lost} in its place, so that nothing that ` +
  `refers to it gets lost, or add ${JSON.stringify(token)} with ${lost} to "retired" to let that id go`

/** For a ledger that was lost, or a package that was made in the window. */
export const unrecordedAdvice = (token: string, partner: string): string =>
  `the project has ${token}, which the ledger lacks and the script may call ${partner} now: to keep its ids, build once ` +
  'under the name that the project has, or bring back a ledger that knows it, and rename it then. If it is gone for ' +
  'good, delete it in the window first'

export const writeLedgerHint = (hasRenames: boolean): string =>
  '--write-ledger records exactly the new entries shown, so they need no editing by hand; pass it only for things you ' +
  'added: it changes nothing the ledger already records and fails while a token is not current.' +
  (hasRenames ? ' Move the id of anything renamed to its new token first, as above' : '')

type Renames = {
  /** From tokens that are gone to those that seem to name the same things now. */
  readonly renames: ReadonlyMap<string, string>
  readonly ledger: IdLedger
  /** The package has ids in the project that no ledger records. */
  readonly hasIdsInProject: boolean
  /** What the project calls the package, if it has it. */
  readonly packageInProject: string | undefined
}

/**
 * What a type, a list or the package is called stands in the tokens of all that belongs to it. Lists come before their
 * types, after which they would no longer be found.
 */
export function renameLines({ renames, ledger, hasIdsInProject, packageInProject }: Renames): readonly string[] {
  const outer = new Set(Array.from(renames.keys(), (token) => outerTokenOfText(token)))
  const next = hasIdsInProject ? ' Then --write-ledger records those of its resources and UI components.' : ''
  const lines = Array.from(renames).flatMap(([stale, missing]) => {
    const [from, to] = [stale, missing].map(parseLedgerToken)
    if (from === undefined || to === undefined || from.name === to.name) return []
    if (from.kind !== 'type' && !(from.kind === 'property' && outer.has(stale))) return []
    if (ledger.random.has(missing)) {
      return [
        `If ${from.name} is called ${to.name} now, and what was called so has another name too, change one name after the ` +
          'other in the script, with a build after each; where two change places, by way of a third name.',
      ]
    }
    const ofProperties = from.kind === 'type' ? ` and property:${from.name} by property:${to.name}` : ''
    return [
      `If ${from.name} is called ${to.name} now, replace ${stale} by ${missing}${ofProperties} in the whole file, each ` +
        `as a whole word. That moves all its ids in the file at once.${next}`,
    ]
  })
  return [...lines.toReversed(), ...packageRenameLines(renames, packageInProject)]
}

const outerTokenOfText = (token: string): string | undefined => {
  const parsed = parseLedgerToken(token)
  return parsed && outerTokenOf(parsed)
}

function packageRenameLines(
  renames: ReadonlyMap<string, string>,
  packageInProject: string | undefined,
): readonly string[] {
  const packageOf = (token: string): string => /^row:\["([^"]+)",/.exec(token)?.[1] ?? ''
  const ids = new Map(
    Array.from(renames, ([stale, missing]) => [packageOf(stale), packageOf(missing)] as const).filter(
      ([from, to]) => from !== to,
    ),
  )
  const inFile = (id: string): string => JSON.stringify(`row:[${JSON.stringify(id)},`).slice(1, -1)
  return Array.from(ids, ([from, to]) => {
    const others = 'its resources and UI components'
    const follow =
      packageInProject === from ? ' Change its ID in the window as well, so that other packages follow.' : ''
    const next =
      packageInProject === undefined
        ? `Those of ${others} are lost unless the project has ${from}: if it had any, bring back that folder first.`
        : `Then --write-ledger records those of ${others}.`
    return (
      `If the package ${from} is called ${to} now, replace ${inFile(from)} by ${inFile(to)} in the whole file. That ` +
      `keeps the ids of all its rows.${follow} ${next}`
    )
  })
}

/** So that nobody has to write what is gone or renamed line by line. */
export function linesToPaste(
  occasion: string,
  section: LedgerSection,
  ledger: IdLedger,
  entries: readonly TokenAndId[],
): readonly string[] {
  if (entries.length === 0) return []
  const lines = entries.map(([token, id], index) => {
    const isLast = index === entries.length - 1 && ledger[section].size === 0
    return `    ${JSON.stringify(token)}: ${JSON.stringify(id)}${isLast ? '' : ','}`
  })
  return [`${occasion} right after "${section}": { and build again:`, ...lines]
}
