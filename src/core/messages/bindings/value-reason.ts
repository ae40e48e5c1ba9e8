import type { StaticValueIssueDetail } from '#core/catalog/values/static-value-issue.ts'
import { formatJsonValueTypeLabel } from '#core/messages/labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { assertNever } from '#core/values/invariant.ts'

const KEY = 'validation:staticValueReason'

type ReasonOf<Detail> = Detail extends unknown ? Omit<Detail, 'path'> : never

/** Why a value does not fit; who shows it says where the value stands. */
export type StaticValueReason = ReasonOf<StaticValueIssueDetail>

export type PrimitiveValueReason = Extract<StaticValueReason, { readonly reason: 'primitive' }>

export function formatPrimitiveValueReason(t: Translate, { primitiveType, issue }: PrimitiveValueReason): string {
  const key = `${KEY}.primitive.${issue.kind}` as const
  switch (issue.kind) {
    case 'typeMismatch':
      return t(key, { primitiveType, actualType: formatJsonValueTypeLabel(t, issue.actualType) })
    case 'int32OutOfRange':
      return t(key, { min: issue.min, max: issue.max })
    case 'floatNaN':
    case 'floatNotFinite':
      return t(key, { primitiveType: issue.primitiveType })
    default:
      return t(key)
  }
}

export function formatStaticValueReason(t: Translate, detail: StaticValueReason): string {
  switch (detail.reason) {
    case 'primitive':
      return formatPrimitiveValueReason(t, detail)
    case 'notEnumValue': {
      const { allowedValues, value } = detail
      return allowedValues.length === 0
        ? t(`${KEY}.notEnumValue.noValues`, { value })
        : t(`${KEY}.notEnumValue.values`, { allowedValues: NameList.format(t, allowedValues), value })
    }
    case 'notString':
    case 'notArray':
    case 'notObject':
      return t(`${KEY}.${detail.reason}`, { actualType: formatJsonValueTypeLabel(t, detail.actualType) })
    case 'notActionLiteral':
      return t(`${KEY}.notActionLiteral`, { value: detail.value })
    case 'unknownMember':
      return t(`${KEY}.unknownMember`, { name: detail.name })
    case 'nullForValueType':
    case 'missingValue':
    case 'noStaticLiteralForm':
      return t(`${KEY}.${detail.reason}`)
    default:
      return assertNever(detail)
  }
}
