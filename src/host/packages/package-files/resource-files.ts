import { z } from 'zod'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import { RestoreError } from '#core/values/errors/restore-error.ts'
import { Result } from '#core/values/result.ts'

/** The file of a master data resource, in the folder that is named after the resource. */
export const RESOURCE_FILE_NAME = 'resource.json'

type MasterDataResourceFiles = {
  /** What "resource.json" holds. */
  readonly content: object
  /** Lua scripts by file name: people write them in an editor of their own. */
  readonly scripts: ReadonlyMap<string, string>
}

const scriptFileBinding = z.strictObject({
  kind: z.literal('staticFile'),
  parameterName: z.literal('script'),
  file: z.string().regex(/^script(-\d+)?\.lua$/),
})

export function masterDataResourceFiles(resource: MasterDataResource): MasterDataResourceFiles {
  const scripts = new Map<string, string>()
  const storedBinding = (binding: ValueBinding): object => {
    const script = scriptOf(binding, resource)
    if (script === undefined) return binding
    const file = scripts.size === 0 ? 'script.lua' : `script-${scripts.size}.lua`
    scripts.set(file, script)
    return { kind: 'staticFile', parameterName: binding.parameterName, file }
  }
  const snapshot = RestoreError.fieldsOf(MasterDataResource.toSnapshotDto(resource))
  const { parent, ...withoutParent } = snapshot
  const members = resource.parent.kind === 'root' ? withoutParent : snapshot
  return { content: { ...members, declaredBindings: resource.declaredBindings.toArray().map(storedBinding) }, scripts }
}

/** Nothing for a text that would not come back from a file as it was. */
function scriptOf(binding: ValueBinding, { location }: MasterDataResource): string | undefined {
  if (location.service !== 'script' || location.modelName !== 'Script') return undefined
  if (binding.kind !== 'static' || binding.parameterName !== 'script' || typeof binding.value !== 'string') {
    return undefined
  }
  const isStorable = binding.value.isWellFormed() && !binding.value.startsWith('\uFEFF')
  return isStorable ? binding.value : undefined
}

/** The content of "resource.json" with the scripts in their bindings again. */
export function withScripts<Refusal>(
  content: Readonly<Record<string, unknown>>,
  readScript: (fileName: string) => Result<string, Refusal>,
): Result<Readonly<Record<string, unknown>>, Refusal> {
  const { declaredBindings } = content
  if (!Array.isArray(declaredBindings)) return Result.success(content)
  const bindings = Result.traverse(declaredBindings, (binding: unknown): Result<unknown, Refusal> => {
    const stored = scriptFileBinding.safeParse(binding)
    if (!stored.success) return Result.success(binding)
    const { parameterName, file } = stored.data
    return Result.map(readScript(file), (value) => ({ kind: 'static', parameterName, value }))
  })
  return Result.map(bindings, (restored) => ({ ...content, declaredBindings: restored }))
}
