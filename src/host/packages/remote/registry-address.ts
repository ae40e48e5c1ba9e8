import type { RegistryFailure } from '#core/contract/registry-failure.ts'
import { errorText } from '#core/values/errors/error-text.ts'
import { isPlainObject } from '#core/values/json/json-kind.ts'
import { parseJson } from '#core/values/json/parse-json.ts'
import { type Failure, Result } from '#core/values/result.ts'
import { errorCode } from '#host/files/error-code.ts'
import { readRegularFile } from '#host/files/regular-file.ts'
import { registryFailure } from './upstream-request.ts'

const SETTING = 'packageRegistry'
const VARIABLE = 'KVX_PACKAGE_REGISTRY'
const MAX_SETTINGS_BYTES = 1024 * 1024

type RegistryAddressSources = {
  readonly environment: Readonly<Record<string, string | undefined>>
  /** Path of settings.json. */
  readonly settingsFile: string
}

/** Origin of the package registry. It is a setting: there is no registry to fall back on. */
export function readRegistryAddress(sources: RegistryAddressSources): Result<string, RegistryFailure> {
  const { environment, settingsFile } = sources
  const variable = environment[VARIABLE]
  if (variable) return checkedAddress(variable, VARIABLE, sources)
  const settings = readSettings(settingsFile)
  if (settings.kind === 'failure') {
    return refused(`The settings in ${settingsFile} could not be read: ${settings.error}`, sources)
  }
  const address = isPlainObject(settings.value) ? settings.value[SETTING] : undefined
  if (address === undefined || address === '') return refused('No package registry is set', sources)
  return checkedAddress(address, `"${SETTING}" in ${settingsFile}`, sources)
}

function checkedAddress(
  address: unknown,
  place: string,
  sources: RegistryAddressSources,
): Result<string, RegistryFailure> {
  const url = typeof address === 'string' ? URL.parse(address) : null
  const isOrigin = url?.protocol === 'https:' && url.href === `${url.origin}/`
  return isOrigin ? Result.success(url.origin) : refused(`${place} is no address of a package registry`, sources)
}

const refused = (problem: string, { settingsFile }: RegistryAddressSources): Failure<RegistryFailure> =>
  registryFailure(
    `${problem}. Set "${SETTING}" in ${settingsFile}, or ${VARIABLE}, to its https address without a path`,
    { kind: 'registryNotSet', setting: SETTING, settingsFile, variable: VARIABLE },
  )

/** Undefined when there is no file; a failure is a message. */
function readSettings(path: string): Result<unknown, string> {
  try {
    const file = readRegularFile(path, MAX_SETTINGS_BYTES)
    if (file.kind === 'failure') return Result.failure('it is no small regular file')
    const settings = parseJson(file.value.bytes)
    return settings === undefined ? Result.failure('it is not JSON') : Result.success(settings)
  } catch (error) {
    return errorCode(error) === 'ENOENT' ? Result.success(undefined) : Result.failure(errorText(error))
  }
}
