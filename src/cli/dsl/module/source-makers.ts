import type * as Dsl from '#dsl/index.d.ts'
import { asWritten } from './as-written.ts'
import type { SourceScopeSpec, SourceSpec, SourceTerminalSpec, Target } from './definition-types.ts'

const within = (scope: SourceScopeSpec, written: Dsl.Source): SourceSpec => {
  const { scopes, terminal } = asWritten<SourceSpec>(written)
  return { scopes: [scope, ...scopes], terminal }
}

const reading = (terminal: SourceTerminalSpec): SourceSpec => ({ scopes: [], terminal })

export const Source = {
  direct: (target, propertyName) => reading({ kind: 'direct', target: asWritten<Target>(target), propertyName }),

  idRef: (origin, refChain, propertyName) =>
    reading({ kind: 'idRef', origin: asWritten(origin), refChain: asWritten(refChain), propertyName }),

  parent: (source) => within({ kind: 'parent' }, source),

  dependencyResource: ({ sourcePackageId, resourceKind, resourceId }, source) =>
    within({ kind: 'dependencyResource', sourcePackageId, resourceKind, resourceId }, source),
} satisfies typeof Dsl.Source & Record<SourceTerminalSpec['kind'] | SourceScopeSpec['kind'], unknown>
