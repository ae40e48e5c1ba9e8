import type { BindingExpression } from '#core/values/expressions/binding-expression.ts'
import { StaticValue, type StaticValueRefusal } from '#core/values/json/static-value.ts'
import type { BindingParameterPath } from '#core/values/paths/property-path.ts'
import { Result } from '#core/values/result.ts'
import type { BindingSource } from './binding-source.ts'
import type { UserDataOnlyBinding } from './user-data/user-data-binding.ts'

type Binding<Kind extends string> = { readonly kind: Kind; readonly parameterName: BindingParameterPath }

/** A constant that a person wrote. */
export type StaticValueBinding = Binding<'static'> & { readonly value: StaticValue }

/** The value of one property of the mounted row. */
export type DomainPropertyBinding = Binding<'domainProperty'> & { readonly source: BindingSource }

/** An array parameter filled from several properties. */
export type DomainPropertiesBinding = Binding<'domainProperties'> & { readonly sources: readonly BindingSource[] }

/** Leaves the parameter out of the request. */
export type SkipBinding = Binding<'skip'>

/** The matching key of the resource that the holder's resource reference names, known when master data is built. */
export type ResourceKeyBinding = Binding<'resourceKey'>

/** Text that stands for a value which exists only while the game runs. */
type PlaceholderBinding = Binding<'placeholder'> & { readonly value: string }

/** Bindings of every resource and request. Their parameter may be a path into the request. */
export type RuntimeValueBinding =
  | StaticValueBinding
  | DomainPropertyBinding
  | DomainPropertiesBinding
  | SkipBinding
  | ResourceKeyBinding
  | PlaceholderBinding
  | BindingExpression

/** Says how one parameter of a resource's model or of an action request gets its value. */
export type ValueBinding = RuntimeValueBinding | UserDataOnlyBinding

export type ValueBindingKind = ValueBinding['kind']

export const StaticValueBinding = {
  create: (parameterName: BindingParameterPath, value: unknown): Result<StaticValueBinding, StaticValueRefusal> =>
    Result.map(StaticValue.normalize(value), (normalized) => ({ kind: 'static', parameterName, value: normalized })),
}

export const DomainPropertyBinding = {
  of: (parameterName: BindingParameterPath, source: BindingSource): DomainPropertyBinding => ({
    kind: 'domainProperty',
    parameterName,
    source,
  }),
}
