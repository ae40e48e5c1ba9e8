import { byParameterName, canonicalActionProgram } from '#core/model/bindings/canonical-program.ts'
import type { UserDataProjection } from '#core/model/bindings/user-data/user-data-projection.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import { compareIdentifierOrdinal } from '#core/values/collections/ordinal-order.ts'
import { DomainFingerprint } from '#core/values/json/canonical-json.ts'
import type { ActionPropertyBindings } from './master-data/program-scopes.ts'
import type { ZuqMountLink } from './master-data/zuq-mount-link.ts'

// Plain data for `DomainFingerprint`, equal for records that mean the same. Mount paths, references and row selections
// are such data themselves.

/** The order of bindings counts only among those of one parameter. */
export const canonicalBindings = (bindings: Iterable<ValueBinding>): readonly ValueBinding[] =>
  byParameterName([...bindings])

export const canonicalProjections = (projections: Iterable<UserDataProjection>): readonly UserDataProjection[] =>
  byParameterName([...projections])

export const sortZuqMountLinks = (links: readonly ZuqMountLink[]): readonly ZuqMountLink[] =>
  links
    .map((link) => ({ ...link, keyMappings: byOrdinal(link.keyMappings, ({ zuqKeyName }) => zuqKeyName) }))
    .sort(
      (a, b) =>
        compareIdentifierOrdinal(a.parameterName, b.parameterName) ||
        compareIdentifierOrdinal(a.mountedResourceId ?? '', b.mountedResourceId ?? '') ||
        compareIdentifierOrdinal(DomainFingerprint.canonicalize(a), DomainFingerprint.canonicalize(b)),
    )

export const canonicalActionPropertyBindings = (groups: readonly ActionPropertyBindings[]): readonly object[] =>
  byOrdinal(groups, ({ propertyName }) => propertyName).map(({ propertyName, program }) => ({
    propertyName,
    ...(program === undefined ? {} : { program: canonicalActionProgram(program) }),
  }))

const byOrdinal = <Item>(items: readonly Item[], textOf: (item: Item) => string): readonly Item[] =>
  items.toSorted((a, b) => compareIdentifierOrdinal(textOf(a), textOf(b)))
