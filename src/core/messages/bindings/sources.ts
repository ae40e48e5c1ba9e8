import { type WordingTable, wordedBy } from '#core/messages/findings/wording-table.ts'
import type { BindingSourceIssue, SourceProviderIssue } from '#core/rows/binding-analysis/sources/source-issues.ts'

const PARENTS: WordingTable<'findings:source', SourceProviderIssue, 'code'> = {
  bindingParentResourceNotFound: ['chooseOtherProperty'],
  bindingParentMissingMountPath: ['chooseOtherProperty'],
  bindingParentNonLocalMountPath: ['chooseOtherProperty'],
  bindingParentMountTypeMismatch: ['chooseOtherProperty'],
}

const wordParent = wordedBy('findings:source', PARENTS, ({ code }: SourceProviderIssue) => code)

const SOURCES: WordingTable<'findings:source', BindingSourceIssue, 'kind'> = {
  mountPathUnresolvable: ['chooseOtherProperty'],
  parentMissing: ['chooseOtherProperty'],
  propertyMissing: ['chooseOtherProperty'],
  parentProviderInvalid: ({ issue }, names) => wordParent(issue, names),
  refChainInvalid: ['chooseOtherProperty', ({ reason }) => ({ context: reason })],
}

/** Why a property cannot be read. */
export const wordSource = wordedBy('findings:source', SOURCES, ({ kind }: BindingSourceIssue) => kind)
