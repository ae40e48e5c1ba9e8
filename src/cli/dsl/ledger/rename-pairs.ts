import { parseLedgerToken, type RandomToken, typeToken } from './ledger-tokens.ts'

type ParsedToken = RandomToken & {
  readonly token: string
  /** With the new names of renamed types. */
  readonly currentScope: string
}

/** From tokens that a package no longer has to new ones that look like the same things under other names. */
export function pairRenamedTokens(stale: Iterable<string>, missing: Iterable<string>): ReadonlyMap<string, string> {
  const pairs = new Map<string, string>()
  const removed = parsedTokens(stale)
  // The first build of a large package has nothing but new tokens.
  if (removed.length === 0) return pairs
  const added = Map.groupBy(parsedTokens(missing), groupKey)
  const pair = (tokens: readonly ParsedToken[]): void => {
    for (const [key, group] of Map.groupBy(tokens, groupKey)) pairGroup(group, added.get(key) ?? [], pairs)
  }

  pair(removed.filter(({ kind }) => kind === 'type' || kind === 'transform'))
  const renamedTypes = new Map(
    removed.flatMap(({ kind, token, name }) => {
      const renamed = kind === 'type' ? parseLedgerToken(pairs.get(token) ?? '') : undefined
      return renamed === undefined ? [] : [[name, renamed.name]]
    }),
  )
  pair(
    removed
      .filter(({ kind }) => kind === 'property' || kind === 'row')
      .map((token) => ({ ...token, currentScope: renamedScope(token, renamedTypes) })),
  )
  return pairs
}

const parsedTokens = (tokens: Iterable<string>): readonly ParsedToken[] =>
  Array.from(tokens).flatMap((token) => {
    const parsed = parseLedgerToken(token)
    return parsed === undefined ? [] : [{ ...parsed, token, currentScope: parsed.scope }]
  })

const groupKey = ({ kind, currentScope }: ParsedToken): string => `${kind} ${currentScope}`

/** One that went for one that came is a rename. Among more, only the things of a renamed type are known by name. */
function pairGroup(removed: readonly ParsedToken[], added: readonly ParsedToken[], pairs: Map<string, string>): void {
  const [onlyRemoved] = removed
  const [onlyAdded] = added
  if (removed.length === 1 && added.length === 1 && onlyRemoved && onlyAdded) {
    pairs.set(onlyRemoved.token, onlyAdded.token)
    return
  }
  const addedByName = new Map(added.map(({ name, token }) => [name, token]))
  for (const { name, token, scope, currentScope } of removed) {
    const counterpart = scope === currentScope ? undefined : addedByName.get(name)
    if (counterpart !== undefined) pairs.set(token, counterpart)
  }
}

function renamedScope({ kind, scope }: RandomToken, renamedTypes: ReadonlyMap<string, string>): string {
  if (kind === 'row') {
    const [packageId, typePart = '']: readonly string[] = JSON.parse(scope)
    const renamed = renamedTypes.get(parseLedgerToken(typePart)?.name ?? '')
    return renamed === undefined ? scope : JSON.stringify([packageId, typeToken(renamed)])
  }
  const [typeName = '', ...lists] = scope.split('.')
  return [renamedTypes.get(typeName) ?? typeName, ...lists].join('.')
}
