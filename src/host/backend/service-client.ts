import { isBackendRegion } from '#core/contract/backend.ts'
import { invariantViolation } from '#core/values/invariant.ts'
import { backendFailure } from './backend-failure.ts'
import type { Operation, ServiceRequest } from './service-requests.ts'
import { type BackendRequest, sendBackendRequest, type TransportLimits, type TransportOptions } from './transport.ts'

/** What the system's settings say about the backend. */
export type KvxConstant = {
  /** Address of every service, with the placeholders {service} and {region}. */
  readonly ENDPOINT_HOST: string
}

/** Connection that a client is made for. */
export type ServiceSession = {
  readonly constant: KvxConstant
  readonly region: string
  readonly transport: TransportOptions
  readonly limits: TransportLimits
  readonly maxAnswerBytes: number
  /** Fresh headers with the connection's token. */
  createAuthorizedHeaders(): Record<string, string>
}

type Values = ReadonlyMap<string, unknown>

const HEADER_NAMES: Readonly<Record<string, string>> = {
  requestId: 'X-KVX-REQUEST-ID',
  duplicationAvoider: 'X-KVX-DUPLICATION-AVOIDER',
  timeOffsetToken: 'X-KVX-TIME-OFFSET-TOKEN',
}

/** What the clients of both services share: each operation is a row of a table, sent like every other. */
export class ServiceClient {
  readonly session: ServiceSession
  readonly service: 'deploy' | 'project'

  constructor(session: ServiceSession, service: 'deploy' | 'project') {
    this.session = session
    this.service = service
  }

  get endpoint(): string {
    return this.session.constant.ENDPOINT_HOST
  }

  request(request: Omit<BackendRequest, 'maxAnswerBytes'>): Promise<unknown> {
    const { transport, limits, maxAnswerBytes } = this.session
    return sendBackendRequest(transport, { ...request, maxAnswerBytes }, limits)
  }

  operation<Field extends string, Result>(
    operation: Operation<Field, Result>,
  ): (request: ServiceRequest<Field>) => Promise<Result> {
    const { method, path, fields, headerFields, result } = operation
    const isQuery = method === 'GET' || method === 'DELETE'
    return async (request) => {
      const values: Values = new Map(Object.entries(request))
      const url = this.endpoint
        .replaceAll('{service}', this.service)
        .replaceAll('{region}', hostPart(this.session.region))
      const answer = await this.request({
        method,
        url: url + path.replace(/\{(\w+)\}/g, (_, name) => pathSegment(name, values.get(name))),
        headers: { ...this.session.createAuthorizedHeaders(), ...extraHeaders(['requestId', ...headerFields], values) },
        ...(isQuery ? { params: queryOf(fields, values) } : { body: bodyOf(fields, values) }),
      })
      return result.fromDict(answer)
    }
  }
}

function hostPart(region: string): string {
  if (isBackendRegion(region)) return region
  return invariantViolation(`Invariant violation: ${JSON.stringify(region)} is no region`)
}

/** An absent name is the backend's to judge, but a dot segment would turn the request to another resource. */
function pathSegment(name: string, value: unknown): string {
  if (value === undefined || value === '') return 'null'
  const text = String(value)
  if (text === '.' || text === '..') {
    const details = [{ component: name, message: `${JSON.stringify(text)} is no name` }]
    throw { ...backendFailure('REQUEST_REJECTED'), details }
  }
  return encodeURIComponent(text.toWellFormed())
}

function extraHeaders(fields: readonly string[], values: Values): Record<string, string> {
  const headers: Record<string, string> = {}
  for (const field of fields) {
    const name = HEADER_NAMES[field]
    const value = values.get(field)
    if (name !== undefined && typeof value === 'string' && value !== '') headers[name] = value
  }
  return headers
}

/** The backend expects the text "null" for an absent field, but no member for an absent context stack. */
function queryOf(fields: readonly string[], values: Values): Record<string, string> {
  const contextStack = values.get('contextStack')
  return {
    ...(typeof contextStack === 'string' && { contextStack }),
    ...Object.fromEntries(fields.map((field) => [field, String(values.get(field) ?? null)])),
  }
}

function bodyOf(fields: readonly string[], values: Values): Record<string, unknown> {
  return Object.fromEntries(['contextStack', ...fields].map((field) => [field, values.get(field) ?? null]))
}
