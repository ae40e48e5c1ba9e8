import type { BrandedText } from '#core/values/names/branded-text.ts'
import { KvxActionName, KvxModelName } from '#core/values/names/catalog-names.ts'
import { patternedIdType } from '#core/values/names/identifiers.ts'

/** An operation action with the model it runs on: `KvxQuest:Progress:End`. */
export type ActionKey = BrandedText<'ActionKey'>

export type ActionKeyParts = {
  /** SDK name of the service, `KvxQuest`. */
  readonly serviceName: string
  readonly catalogModelName: KvxModelName
  /** Name of the action within its service, `End`. */
  readonly action: string
}

const SEPARATOR = ':'

export const ActionKey = {
  ...patternedIdType<ActionKey>('ActionKey', /^Kvx[A-Z][A-Za-z0-9]*(?::[A-Z][A-Za-z0-9]*){2}$/),

  fromKvxActionName: (name: KvxActionName, model: KvxModelName): ActionKey =>
    ActionKey.trusted([KvxActionName.sdkServiceName(name), model, KvxActionName.localName(name)].join(SEPARATOR)),

  parts(key: ActionKey): ActionKeyParts {
    const [serviceName = '', model = '', action = ''] = key.split(SEPARATOR)
    return { serviceName, catalogModelName: KvxModelName.trusted(model), action }
  },

  toKvxActionName: ({ serviceName, action }: ActionKeyParts): KvxActionName =>
    KvxActionName.trusted(`${serviceName}${SEPARATOR}${action}`),
}
