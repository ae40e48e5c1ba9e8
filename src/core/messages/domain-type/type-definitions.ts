import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { PropertyDefinitionError } from '#core/validation/types/type-definition-errors.ts'
import type { UnboundHintProperty } from '#core/validation/types/unbound-hints.ts'

const DEFINITIONS: WordingTable<'findings:typeDefinition', PropertyDefinitionError, 'kind'> = {
  enumEmpty: ['addValues'],
  enumDuplicate: ['removeOne'],
  refTargetUnset: ['chooseType'],
  inlineMemberEnumEmpty: ['findings:typeDefinition.enumEmpty', 'addValues'],
  inlineMemberTargetUnset: ['findings:typeDefinition.refTargetUnset', 'chooseType'],
  listKeyMissing: [
    'chooseKey',
    ({ propertyName, memberPath }) => ({ list: memberPath?.at(-1)?.propertyName ?? propertyName }),
  ],
  refTargetUnreachable: [
    ({ definerPackage }) => (definerPackage === undefined ? 'chooseOtherType' : 'dependOnPackage'),
    ({ definerPackage }, names) =>
      definerPackage === undefined ? {} : { context: 'package', package: names.package(definerPackage) },
  ],
}

/** What the type of a property lacks. */
export const wordTypeDefinition = wordedBy(
  'findings:typeDefinition',
  DEFINITIONS,
  ({ kind }: PropertyDefinitionError) => kind,
)

const HINTS: WordingTable<'findings:unboundHint', UnboundHintProperty, 'kind'> = {
  unboundBindingHint: ['useOrUnbind', ({ bindingHint }) => ({ context: bindingHint })],
}

export const wordUnboundHint = wordedBy('findings:unboundHint', HINTS, ({ kind }: UnboundHintProperty) => kind)
