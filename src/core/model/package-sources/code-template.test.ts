import { expect, test } from 'vitest'
import { Result } from '#core/values/result.ts'
import { CodeTemplate, CodeTemplateCollection } from './code-template.ts'

const template = (name: string) => Result.unwrap(CodeTemplate.create(name, ''))

test('a template from a foreign package writes into no other folder', () => {
  expect(CodeTemplate.restore({ outputFileName: '../Game.cs', templateSource: '' })).toMatchObject({
    error: { path: ['outputFileName'], cause: { kind: 'invalidOutputFileName', reason: 'path_traversal' } },
  })
})

test('the name is judged before the source is', () => {
  expect(CodeTemplate.restore({ templateSource: 5 })).toMatchObject({ error: { path: ['outputFileName'] } })
  expect(CodeTemplate.restore({ outputFileName: '', templateSource: 5 })).toMatchObject({
    error: { path: ['templateSource'] },
  })
})

test('names that differ in letter case are one file', () => {
  expect(CodeTemplateCollection.from([template('Shop.cs'), template('Game.cs'), template('shop.CS')])).toEqual(
    Result.failure({ kind: 'duplicate', entity: 'CodeTemplateOutputFileName', value: 'shop.CS' }),
  )
  const names = Result.unwrap(CodeTemplateCollection.from([template('Shop.cs'), template('Game.cs')]))
  expect(names.toArray().map(({ outputFileName }) => outputFileName)).toEqual(['Shop.cs', 'Game.cs'])
})
