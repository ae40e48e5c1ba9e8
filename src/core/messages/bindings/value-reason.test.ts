import { expect, test } from 'vitest'
import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import type { DiagnosticMountLabel } from '#core/model/canonical-types/mount-labels.ts'
import { KvxModelName, KvxServiceName, UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import { DomainTypeId } from '#core/values/names/identifiers.ts'
import { DomainTypeName } from '#core/values/names/names.ts'
import { MountPath } from '#core/values/paths/mount-path.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { formatActionRequestIssue, formatActionTransformCompilationRefusal } from './action-request.ts'
import { unresolvedExpressionReference } from './expression-reference.ts'
import { formatParentMountPathMismatch } from './parent-mount.ts'
import { formatStaticValueReason, type StaticValueReason } from './value-reason.ts'

const t = await strictTranslator('en')

test.each<[StaticValueReason, string]>([
  [{ reason: 'notEnumValue', allowedValues: [], value: '"a"' }, '"a" cannot be chosen, because there are no choices'],
  [{ reason: 'notEnumValue', allowedValues: ['b', 'c'], value: '"a"' }, '"a" is none of the choices: b, c'],
  [{ reason: 'notArray', actualType: 'string' }, 'A list is needed (found: text)'],
  [
    { reason: 'primitive', primitiveType: 'int32', issue: { kind: 'int32OutOfRange', min: -2, max: 2 } },
    'The number must be between -2 and 2',
  ],
  [
    {
      reason: 'primitive',
      primitiveType: 'bool',
      issue: { kind: 'typeMismatch', expected: 'bool', actualType: 'null' },
    },
    'A value of the type bool is needed (found: null)',
  ],
  [{ reason: 'missingValue' }, 'A value is needed'],
])('%j is explained', (reason, text) => {
  expect(formatStaticValueReason(t, reason)).toBe(text)
})

test('an issue in a request names action and place as far as there are any', () => {
  const actionName = UnverifiedKvxActionName('KvxShop:Buy')
  const issue = { kind: 'valueInvalid', issue: { reason: 'missingValue', path: [] } } as const
  const place = { path: ['rewards', 0, 'count'] }
  expect(formatActionRequestIssue(t, { ...issue, ...place, actionName })).toMatch(
    /^KvxShop:Buy, .*: A value is needed$/,
  )
  expect(formatActionRequestIssue(t, { kind: 'malformedJson', path: [] })).toBe(
    'Request: The request is not valid JSON',
  )
})

test('transforms with errors are sorted by whether they can be edited', () => {
  const transforms = [
    { packageName: 'Game', transformName: 'pay', inReadOnlyDependency: false },
    { packageName: 'Shop', transformName: 'buy', inReadOnlyDependency: true },
  ]
  const text = formatActionTransformCompilationRefusal(t, { transforms })
  expect(text).toMatch(/Game::pay\. Correct them first\. .*: Shop::buy\.$/)
  expect(formatActionTransformCompilationRefusal(t, { transforms: transforms.slice(1) })).toContain('read-only')
})

test.each([
  ['en', { ja: { label: '店' }, en: { label: 'Shop', unit: 'kg' } }, { label: 'Shop', unit: 'kg' }],
  ['fr', { en: { label: 'Shop', unit: 'kg' }, ja: { label: '店' } }, { label: '店', unit: 'kg' }],
  ['ja', { ko: { label: '상점' }, 'not a tag': { label: 'x' } }, { label: '상점' }],
  ['en-GB', { EN: { label: 'first' }, en: { label: 'second' } }, { label: 'first' }],
  ['en', { en: {} }, undefined],
])('texts for %s fall back to other languages one by one', (language, fields, entry) => {
  expect(computeLocalizedDisplayEntry(fields, language)).toEqual(entry)
})

test('an expression shows ids as such and names as they were typed', () => {
  const parameterName = 'price'
  const text = (propertyArgument: string, actionProperty?: string) =>
    unresolvedExpressionReference(t, {
      parameterName,
      actionProperty,
      reference: { kind: 'property', typeName: 'Item', propertyArgument },
    })
  expect(text('cost')).toBe('price: the type Item has no property cost')
  expect(text('prop_1', 'buy')).toBe('price of "buy": the type Item has no property prop_1 (name unknown)')
})

test('a parent with other rows is named with both types', () => {
  const mount = MountPath.local(DomainTypeId.trusted('dt_1'))
  const label = (name: string): DiagnosticMountLabel => ({
    kind: 'ordinary',
    mount,
    label: { kind: 'resolved', name: DomainTypeName.trusted(name) },
  })
  const text = formatParentMountPathMismatch(t, {
    parentResourceId: 'md_1',
    parentModel: { service: KvxServiceName.trusted('shop'), modelName: KvxModelName.trusted('ItemModel') },
    where: 'itemId',
    mountIssue: { kind: 'typeMismatch', actualType: label('Item'), expectedType: label('Offer') },
  })
  expect(text).toContain('md_1 (shop::ItemModel), whose rows are Item, not Offer')
})
