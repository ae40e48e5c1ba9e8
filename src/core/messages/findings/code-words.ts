import type { FindingNames } from './finding-names.ts'
import type { FindingText } from './wording-table.ts'

/** Names a fault by its code, as long as its set has no table. */
export const wordByCode = (
  source: { readonly kind: string } | { readonly code: string },
  { t }: FindingNames,
): FindingText => ({ fact: t('findings:code', { code: 'code' in source ? source.code : source.kind }) })
