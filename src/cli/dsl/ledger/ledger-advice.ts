import type { IdLedger, LedgerSection } from './id-ledger.ts'
import { parseLedgerToken, type RandomTokenKind } from './ledger-tokens.ts'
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
export const unrecordedAdvice = ({ stale, missing }: Pick<OtherName, 'stale' | 'missing'>): string =>
  `the project has ${stale}, which the ledger lacks and the script may call ${missing.join(' or ')} now: to keep its ids, build once ` +
  'under the name that the project has, or bring back a ledger that knows it, and rename it then. If it is gone for ' +
  'good, delete it in the window first'

export const writeLedgerHint = (hasRenames: boolean): string =>
  '--write-ledger records exactly the new entries shown, so they need no editing by hand; pass it only for things you ' +
  'added: it changes nothing the ledger already records and fails while a token is not current.' +
  (hasRenames ? ' Move the id of anything renamed to its new token first, as above' : '')

/** For problems that tell their remedy themselves. */
export const CORRECTION_STEP = 'Correct what the first lines above name, as each of them says.'

/** Takes the place of a name that only people know. */
const NEW_NAME = 'NEW_NAME'

const inFile = (token: string): string => JSON.stringify(token).slice(1, -1)

/** Moves the id of one thing, and of all that stands in a type or list. Without a new token, people fill in the name. */
export function renameStep(stale: string, missing: string | undefined): string {
  const { kind = 'type', scope = '', name = stale } = parseLedgerToken(stale) ?? {}
  const newName = (missing && parseLedgerToken(missing)?.name) ?? NEW_NAME
  const replacements: readonly (readonly [string, string])[] =
    kind === 'type'
      ? [
          [`type:${name}`, `type:${newName}`],
          [`property:${name}`, `property:${newName}`],
        ]
      : [[stale, missing ?? `${kind}:${scope}.${newName}`]]
  const replace = replacements.map(([from, to]) => `${inFile(from)} by ${inFile(to)}`).join(' and ')
  const occasion =
    missing === undefined
      ? `If ${name} has another name now, take that for ${NEW_NAME}, and`
      : `If ${name} is called ${newName} now,`
  return `${occasion} replace ${replace} in the whole file, as whole words.`
}

const ONE_BY_ONE = 'take the new names back in the script, and change one after the other, with a build after each.'

export const OTHER_RENAMES_STEP =
  'If a row or a property has another name now, write its new token over the old one. If types or lists have taken each ' +
  `other's names, ${ONE_BY_ONE}`

export const SEVERAL_RENAMES_STEP = `If several things were renamed, ${ONE_BY_ONE}`

/** What a package is called stands in the tokens of all its rows. */
export function packageRenameSteps(
  renames: ReadonlyMap<string, string>,
  packageInProject: string | undefined,
): readonly string[] {
  const packageOf = (token: string): string => /^row:\["([^"]+)",/.exec(token)?.[1] ?? ''
  const ids = new Map(
    Array.from(renames, ([stale, missing]) => [packageOf(stale), packageOf(missing)] as const).filter(
      ([from, to]) => from !== to,
    ),
  )
  return Array.from(ids, ([from, to]) => {
    const [former, present] = [from, to].map((id) => inFile(`row:[${JSON.stringify(id)},`))
    const others =
      packageInProject === undefined
        ? ` The project lacks ${from}: if it had any resources or UI components, bring back that folder first, or they lose their ids.`
        : packageInProject === from
          ? ' Change its ID in the window as well, so that other packages follow.'
          : ''
    return `If the package ${from} is called ${to} now, replace ${former} by ${present} in the whole file.${others}`
  })
}

/** So that nobody has to write what is gone or renamed line by line. */
export function pasteStep(
  occasion: string,
  section: LedgerSection,
  /** As it stands in the file, because of the comma. */
  ledger: IdLedger,
  entries: readonly TokenAndId[],
): readonly string[] {
  if (entries.length === 0) return []
  const lines = entries.map(([token, id], index) => {
    const isLast = index === entries.length - 1 && ledger[section].size === 0
    return `    ${JSON.stringify(token)}: ${JSON.stringify(id)}${isLast ? '' : ','}`
  })
  return [`${occasion}, paste these lines right after "${section}": {`, ...lines]
}
