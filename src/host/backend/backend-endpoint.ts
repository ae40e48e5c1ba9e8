import { ENDPOINT_VARIABLE } from '#core/contract/backend.ts'
import { Result } from '#core/values/result.ts'
import { isRecord } from './answer-json.ts'
import type { KvxConstant } from './service-client.ts'

type EndpointSources = {
  readonly environment: Readonly<Record<string, string | undefined>>
  /** Path of settings.json, for messages. */
  readonly settingsFile: string
  /** Value of the settings file, absent when there is none; read only when the environment names no endpoint. */
  readonly readSettings: () => Promise<Result<unknown, { readonly message: string }>>
}

export type EndpointProblem = {
  readonly kind: 'endpointMissing' | 'endpointInvalid' | 'settingsUnreadable'
  /** The settings file, or the variable that holds the endpoint. */
  readonly source: string
  /** What stands there, if it is a text. */
  readonly address?: string
  /** English: what is wrong and how to set the endpoint. */
  readonly message: string
}

const FORM = 'an https address with the placeholders {service} and {region}'

/** The backend's address is a setting: there is no backend to fall back on. */
export async function readBackendEndpoint(sources: EndpointSources): Promise<Result<KvxConstant, EndpointProblem>> {
  const { environment, settingsFile, readSettings } = sources
  const variable = environment[ENDPOINT_VARIABLE]
  if (variable) return checkedEndpoint(variable, { source: ENDPOINT_VARIABLE, name: ENDPOINT_VARIABLE })
  const settings = await readSettings()
  if (settings.kind === 'failure') {
    return Result.failure({ kind: 'settingsUnreadable', source: settingsFile, message: settings.error.message })
  }
  const endpoint = isRecord(settings.value) ? settings.value.endpoint : undefined
  if (endpoint === undefined || endpoint === '') {
    return Result.failure({
      kind: 'endpointMissing',
      source: settingsFile,
      message: `No KVX endpoint is set. Set ${ENDPOINT_VARIABLE}, or "endpoint" in ${settingsFile}, to ${FORM}`,
    })
  }
  return checkedEndpoint(endpoint, { source: settingsFile, name: `"endpoint" in ${settingsFile}` })
}

function checkedEndpoint(
  endpoint: unknown,
  { source, name }: { readonly source: string; readonly name: string },
): Result<KvxConstant, EndpointProblem> {
  if (typeof endpoint === 'string' && isEndpoint(endpoint)) {
    return Result.success({ ENDPOINT_HOST: endpoint.replace(/\/+$/, '') })
  }
  const address = typeof endpoint === 'string' ? { address: endpoint } : {}
  return Result.failure({ kind: 'endpointInvalid', source, ...address, message: `${name} is not ${FORM}` })
}

export function isEndpoint(endpoint: string): boolean {
  if (!endpoint.includes('{service}') || !endpoint.includes('{region}')) return false
  const example = endpoint.replaceAll('{service}', 'deploy').replaceAll('{region}', 'region-1')
  const url = URL.canParse(example) ? new URL(example) : undefined
  return url?.protocol === 'https:' && url.username === '' && url.password === '' && !/[{}?#\s]/.test(example)
}
