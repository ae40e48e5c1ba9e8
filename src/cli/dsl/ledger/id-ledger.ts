import { readFile } from 'node:fs/promises'
import { CliFailure } from '#cli/frame/cli-result.ts'
import { fileErrorRemedy } from '#cli/frame/file-error-remedy.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { errorText } from '#core/values/errors/error-text.ts'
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

/** The text is that of the file, if there is one, with the line ends that are written. */
export type ReadLedger = { readonly ledger: IdLedger; readonly text: string | undefined }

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
    text = withOurLineEnds(await readFile(path, 'utf8'))
  } catch (error) {
    const code = errorCode(error)
    if (code !== 'ENOENT') {
      const message = `Could not read the id ledger ${path} (${code ?? 'unknown error'}). ${fileErrorRemedy(code)}`
      return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_UNREADABLE', message, code ?? null))
    }
    if (writeLedger) return Result.success({ ledger: EMPTY, text: undefined })
    const message =
      `There is no id ledger at ${path}. The ledger keeps the package's ids stable from one build to the next: pass ` +
      '--write-ledger to create it there (and keep it with the DSL), or pass --ledger with the path of the existing one'
    return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_MISSING', message))
  }
  const parsed = parseIdLedger(text)
  if (parsed.kind === 'success') return Result.success({ ledger: parsed.value, text })
  const { problems, remedy } = parsed.error
  const lines = problems.map((problem) => `  ${problem}`)
  const message = [`${path} is not a valid id ledger:`, ...lines, `${remedy}. Then run dsl build again`].join('\n')
  return Result.failure(CliFailure.usage('CLI_DSL_LEDGER_INVALID', message, problems))
}

const REPAIR =
  'Repair the file: beside schemaVersion it holds the objects retired, random and deterministicOverrides, in which each ' +
  'token stands once with its id'

const RESTORE =
  'Restore the file from a backup. If there is none, delete it and pass --write-ledger: what the project has of this ' +
  'package keeps its ids'

type LedgerFaults = { readonly problems: readonly string[]; readonly remedy: string }

const faulty = (problems: readonly string[], remedy = REPAIR) => Result.failure({ problems, remedy })

const CONFLICT_MARK = /^(<{7}|={7}|>{7})( |$)/m

/** Git for Windows checks files out with other line ends, and some editors there put a mark in front of the text. */
const withOurLineEnds = (text: string): string => text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')

/** All that is wrong with the text, or what it holds. People write into it by hand, in any order. */
export function parseIdLedger(text: string): Result<IdLedger, LedgerFaults> {
  if (CONFLICT_MARK.test(text)) {
    return faulty(['it holds the conflict marks of a merge: keep the entries of both sides, and delete the marks'])
  }
  if (/^[\0\s]*$/.test(text)) return faulty(['it is empty, as a power cut can leave it'], RESTORE)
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
  const problems = [...repeatedTokens(text), ...unknownKeys(json)]
  const ledger: IdLedger = {
    retired: readSection('retired', json.retired, problems),
    random: readSection('random', json.random, problems),
    deterministicOverrides: readSection('deterministicOverrides', json.deterministicOverrides, problems),
  }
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

const unknownKeys = (json: object): readonly string[] =>
  Object.keys(json)
    .filter((name) => name !== 'schemaVersion' && !SECTIONS.some((known) => known === name))
    .map((name) => `it has an unknown key "${name}"`)

const TEXT = /("(?:[^"\\]|\\.)*")(\s*:\s*(\{)?)?/g

/** After a merge a token can stand twice, of which a parser sees the last one only. */
function repeatedTokens(text: string): readonly string[] {
  const seen = new Set<string>()
  let section = ''
  return Array.from(text.matchAll(TEXT)).flatMap(([, name = '', colon, opens]) => {
    if (colon === undefined) return []
    const token: string = JSON.parse(name)
    if (opens !== undefined) section = token
    const member = opens === undefined ? `${section}.${token}` : token
    if (seen.size !== seen.add(member).size) return []
    return [`${member} stands there twice: keep the one whose id the package has`]
  })
}
