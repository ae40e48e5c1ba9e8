import { type WordingRow, type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type {
  BindingSourceIssue,
  NameTaken,
  SourceProviderIssue,
} from '#core/rows/binding-analysis/sources/source-issues.ts'

const PARENTS: WordingTable<'findings:source', SourceProviderIssue, 'code'> = {
  bindingParentResourceNotFound: ['findings:source.parentMissing', 'chooseOtherProperty'],
  bindingParentMissingMountPath: ['chooseOtherProperty'],
  bindingParentNonLocalMountPath: ['chooseOtherProperty'],
  bindingParentMountTypeMismatch: ['chooseOtherProperty'],
}

const wordParent = wordedBy('findings:source', PARENTS, ({ code }: SourceProviderIssue) => code)

/** A property that is there, but whose name another one has, is not to be replaced. */
export const MISSING_PROPERTY: WordingRow<NameTaken> = [
  ({ nameTaken }) => (nameTaken === undefined ? 'chooseOtherProperty' : 'renameOneInType'),
  ({ nameTaken }) =>
    nameTaken === undefined ? {} : { context: 'nameTaken', property: nameTaken.propertyName, type: nameTaken.typeName },
]

const SOURCES: WordingTable<'findings:source', BindingSourceIssue, 'kind'> = {
  mountPathUnresolvable: ['chooseOtherProperty'],
  parentMissing: ['chooseOtherProperty'],
  propertyMissing: MISSING_PROPERTY,
  parentProviderInvalid: ({ issue }, names) => wordParent(issue, names),
  refChainInvalid: ['chooseOtherProperty', ({ reason }) => ({ context: reason })],
}

/** Why a property cannot be read. */
export const wordSource = wordedBy('findings:source', SOURCES, ({ kind }: BindingSourceIssue) => kind)
