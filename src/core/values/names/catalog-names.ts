import { type BrandedText, brandText } from './branded-text.ts'
import { patternedIdType } from './identifiers.ts'
import { lowerFirst, upperFirst } from './letter-case.ts'

/** Key of a backend service, such as `skillTree`. */
export type KvxServiceName = BrandedText<'KvxServiceName'>
export type KvxModelName = BrandedText<'KvxModelName'>
export type KvxPropertyName = BrandedText<'KvxPropertyName'>
/** Name of a backend action with its service's prefix, such as `KvxSkillTree:Release`. */
export type KvxActionName = BrandedText<'KvxActionName'>
export type KvxActionParameterName = BrandedText<'KvxActionParameterName'>
/** An action name as it was written, which may name no action of the catalog. */
export type UnverifiedKvxActionName = BrandedText<'UnverifiedKvxActionName'>

/** A parameter name as it was written, which may name no parameter of an action. */
export type UnverifiedKvxActionParameterName = BrandedText<'UnverifiedKvxActionParameterName'>

/** External name of the key that stands for a service's namespace. */
export const NAMESPACE_EXTERNAL_NAME = 'namespaceName'

/** Keys whose value is known only while the game runs. */
export const DYNAMIC_KEY_NAMES: ReadonlySet<string> = new Set(['userId'])

/** Placeholders of a ZUQ format that the backend fills. */
export const ZUQ_SYSTEM_VARIABLES: ReadonlySet<string> = new Set(['region', 'ownerId'])

const SDK_PREFIX = 'Kvx'

export const KvxServiceName = {
  ...patternedIdType<KvxServiceName>('KvxServiceName', /^[a-z][A-Za-z0-9]*$/),

  /** `skillTree` gives `KvxSkillTree`, the prefix of the service's actions and SDK types. */
  sdkName: (service: KvxServiceName): string => SDK_PREFIX + upperFirst(service),

  /** The key may name no service; a prefix names one only when `sdkName` gives the prefix back. */
  fromSdkName(sdkName: string): KvxServiceName {
    const name = sdkName.startsWith(SDK_PREFIX) ? sdkName.slice(SDK_PREFIX.length) : sdkName
    return brandText(lowerFirst(name))
  },
}

export const KvxModelName = patternedIdType<KvxModelName>('KvxModelName', /^[A-Z][A-Za-z0-9]*$/)

export const KvxPropertyName = patternedIdType<KvxPropertyName>('KvxPropertyName', /^[A-Za-z][A-Za-z0-9]*$/)

const actionNameType = patternedIdType<KvxActionName>('KvxActionName', /^Kvx[A-Z][A-Za-z0-9]*:[A-Z][A-Za-z0-9]*$/)

export const KvxActionName = {
  ...actionNameType,

  verify: (name: UnverifiedKvxActionName) => actionNameType.create(name),

  /** The part before the colon, `KvxSkillTree`. */
  sdkServiceName: (name: KvxActionName): string => name.slice(0, name.indexOf(':')),

  /** The part after the colon, `Release`. */
  localName: (name: KvxActionName): string => name.slice(name.indexOf(':') + 1),
}

export const UnverifiedKvxActionName = (text: string): UnverifiedKvxActionName => brandText(text)

export const KvxActionParameterName = {
  ...patternedIdType<KvxActionParameterName>('KvxActionParameterName', /^[a-z][A-Za-z0-9]*$/),

  /** The parameter by which actions take the key of that external name. */
  fromKvxPropertyName: (name: KvxPropertyName): KvxActionParameterName => brandText(lowerFirst(name)),
}

export const UnverifiedKvxActionParameterName = (text: string): UnverifiedKvxActionParameterName => brandText(text)
