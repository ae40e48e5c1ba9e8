import { readFile } from 'node:fs/promises'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { idTypeOfToken, isDeterministicToken, parseLedgerToken } from './ledger-tokens.ts'

const SCHEMA_VERSION = 1

/** In this order they stand in the file. */
const SECTIONS = ['retired', 'random', 'deterministicOverrides'] as const

export type LedgerSection = (typeof SECTIONS)[number]

/**
 * Which id each thing of a package has, by its identity token. Kept as a file beside the script. "retired" has the ids of
 * things that are gone, which stay taken; "random" those that were drawn when a thing first appeared;
 * "deterministicOverrides" those that stand in place of ids that follow from names.
 */
export type IdLedger = { readonly [Section in LedgerSection]: ReadonlyMap<string, string> }

export type ReadLedger = { readonly ledger: IdLedger; readonly exists: boolean }

const EMPTY: IdLedger = { retired: new Map(), random: new Map(), deterministicOverrides: new Map() }

/** The text of the file, always the same for the same entries. */
export function ledgerText(ledger: IdLedger): string {
  const sections = SECTIONS.map((name) => {
    const entries = [...ledger[name]].sort(([a], [b]) => compareIdentifierOrdinal(a, b))
    return [name, Object.fromEntries(entries)]
  })
  return `${JSON.stringify({ schemaVersion: SCHEMA_VERSION, ...Object.fromEntries(sections) }, null, 2)}\n`
}

/** A missing ledger is as good as an empty one, if the build may write it. */
export async function readIdLedger(path: string, writeLedger: boolean): Promise<Result<ReadLedger, CliFailure>> {
  let text: string
  try {
    text = await readFile(path, 'utf8')
  } catch (error) {
    const code = errorCode(error)
    if (code !== 'ENOENT') {
      const message = `Could not read the id ledger ${path} (${code ?? 'unknown error'}). ${fileErrorRemedy(code)}`
      return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_UNREADABLE', message, code ?? null))
    }
    if (writeLedger) return Result.success({ ledger: EMPTY, exists: false })
    const message =
      `There is no id ledger at ${path}. The ledger keeps the package's ids stable from one build to the next: pass ` +
      '--write-ledger to create it there (and keep it with the DSL), or pass --ledger with the path of the existing one'
    return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_MISSING', message))
  }
  const parsed = parseIdLedger(text)
  if (parsed.kind === 'success') return Result.success({ ledger: parsed.value, exists: true })
  const { problems, remedy } = parsed.error
  const lines = problems.map((problem) => `  ${problem}`)
  const message = [`${path} is not a valid id ledger:`, ...lines, `${remedy}. Then run dsl build again`].join('\n')
  return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_INVALID', message, problems))
}

const REPAIR =
  'Repair the file so it is the JSON KVX Varn writes: the keys schemaVersion, retired, random and ' +
  'deterministicOverrides in that order, the entries of each section sorted by token, two-space indentation and a final ' +
  'newline'

type LedgerFaults = { readonly problems: readonly string[]; readonly remedy: string }

const faulty = (problems: readonly string[], remedy = REPAIR) => Result.failure({ problems, remedy })

const CONFLICT_MARK = /^(<{7}|={7}|>{7})( |$)/m

/** All that is wrong with the text, or what it holds. */
export function parseIdLedger(written: string): Result<IdLedger, LedgerFaults> {
  // Git for Windows checks files out with other line ends, and some editors there put a mark in front of the text.
  const text = written.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
  if (CONFLICT_MARK.test(text)) {
    return faulty(['it holds the conflict marks of a merge: keep the entries of both sides, and delete the marks'])
  }
  let json: unknown
  try {
    json = JSON.parse(text)
  } catch (error) {
    return faulty([`it is not valid JSON: ${errorText(error)}`])
  }
  if (!isPlainObject(json)) return faulty(['it must be an object'])
  if (json.schemaVersion !== SCHEMA_VERSION) {
    const version = JSON.stringify(json.schemaVersion) ?? 'missing'
    return faulty([`its schemaVersion is ${version}, which this version does not know`], 'Update KVX Varn')
  }
  const problems: string[] = []
  const ledger: IdLedger = {
    retired: readSection('retired', json.retired, problems),
    random: readSection('random', json.random, problems),
    deterministicOverrides: readSection('deterministicOverrides', json.deterministicOverrides, problems),
  }
  if (problems.length === 0 && ledgerText(ledger) !== text) problems.push(...formProblems(json, text))
  return problems.length === 0 ? Result.success(ledger) : faulty(problems)
}

function readSection(section: LedgerSection, json: unknown, problems: string[]): ReadonlyMap<string, string> {
  if (!isPlainObject(json)) {
    problems.push(`${section} must be an object`)
    return new Map()
  }
  const entries = new Map<string, string>()
  for (const [token, id] of Object.entries(json)) {
    if (token === '') problems.push(`${section} contains an empty token`)
    else if (typeof id !== 'string' || id === '') problems.push(`${section}.${token} must be a non-empty string`)
    else if (section !== 'retired' && idTypeOfToken(token)?.create(id).kind === 'failure') {
      problems.push(`${section}.${token} has an invalid ID for its token kind: ${id}`)
    } else {
      if (section === 'random' && parseLedgerToken(token) === undefined) {
        problems.push(`random.${token} is not a random identity token`)
      }
      if (section === 'deterministicOverrides' && !isDeterministicToken(token)) {
        problems.push(`deterministicOverrides.${token} is not a deterministic identity token`)
      }
      entries.set(token, id)
    }
  }
  return entries
}

/** Why a text that holds the right entries is not the one that is written for them. */
function formProblems(json: object, text: string): readonly string[] {
  const repeated = repeatedTokens(text)
  if (repeated.length > 0) return repeated
  const unknown = Object.keys(json).find(
    (name) => name !== 'schemaVersion' && !SECTIONS.some((known) => known === name),
  )
  if (unknown !== undefined) return [`it has an unknown key "${unknown}"`]
  const unsorted = SECTIONS.flatMap((section) => {
    const tokens = Object.keys(RestoreError.fieldsOf(RestoreError.fieldsOf(json)[section]))
    const next = tokens.find((token, index) => index > 0 && token < (tokens[index - 1] ?? ''))
    return next === undefined ? [] : [`${section}.${next} does not stand in the order of the tokens`]
  })
  return unsorted.length > 0 ? unsorted : ['it is laid out in another way than KVX Varn writes it']
}

const MEMBER = /^ *("(?:[^"\\]|\\.)*") *: *(\{)?/

/** After a merge a token can stand twice, of which a parser sees the last one only. */
function repeatedTokens(text: string): readonly string[] {
  const seen = new Set<string>()
  let section = ''
  return text.split('\n').flatMap((line) => {
    const [, name, opens] = MEMBER.exec(line) ?? []
    if (name === undefined) return []
    if (opens !== undefined) section = JSON.parse(name)
    const member = `${section}.${JSON.parse(name)}`
    if (seen.size !== seen.add(member).size) return []
    return [`${member} stands there twice: keep the one whose id the package has`]
  })
}
