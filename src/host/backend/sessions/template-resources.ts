import { isMap, parseDocument } from 'yaml'

/** A resource that a deploy template declares. */
export type TemplateResource = {
  readonly type: string
  /** Its name on the backend. */
  readonly name: string
  /** Of what stands below a namespace. */
  readonly namespaceName?: string
}

/** Whether the text says which resources a stack is to have. They may be none: an empty mapping says so. */
export function isDeployTemplate(text: string): boolean {
  const document = parseDocument(text)
  return document.errors.length === 0 && isMap(document.get('Resources'))
}

/** Named resources of a template by their logical ids; nothing when the text is not YAML. */
export function parseTemplateResources(template: string): ReadonlyMap<string, TemplateResource> | undefined {
  const content = yamlContent(template)
  if (content === undefined) return undefined
  const resources = new Map<string, TemplateResource>()
  for (const [logicalId, resource] of entriesOf(memberOf(content.value, 'Resources'))) {
    const type = memberOf(resource, 'Type')
    const properties = memberOf(resource, 'Properties')
    const name = memberOf(properties, 'Name')
    const namespaceName = memberOf(properties, 'NamespaceName')
    if (typeof type !== 'string' || typeof name !== 'string') continue
    resources.set(String(logicalId), { type, name, ...(typeof namespaceName === 'string' && { namespaceName }) })
  }
  return resources
}

/** Mappings become maps, so that no key of a template means anything but itself. */
function yamlContent(text: string): { readonly value: unknown } | undefined {
  const document = parseDocument(text)
  if (document.errors.length > 0) return undefined
  try {
    return { value: document.toJS({ mapAsMap: true }) }
  } catch {
    // Aliases that unfold without end, or that name nothing.
    return undefined
  }
}

const entriesOf = (value: unknown): Iterable<[unknown, unknown]> => (value instanceof Map ? value : [])

const memberOf = (value: unknown, key: string): unknown => (value instanceof Map ? value.get(key) : undefined)
