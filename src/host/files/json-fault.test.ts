import { expect, test } from 'vitest'
import { z } from 'zod'
import { LANGUAGES } from '#core/messages/language.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { jsonFaultOf, jsonFaultText } from './json-fault.ts'

const schema = z.strictObject({
  name: z.string(),
  properties: z.array(z.object({ type: z.union([z.string(), z.object({ ref: z.string() })]) })),
  rank: z.int().optional(),
})
const valid = { name: 'Role', properties: [] }

function faultIn(content: unknown) {
  const [issue] = schema.safeParse(content).error?.issues ?? []
  if (issue === undefined) throw new Error('The content is valid')
  const fault = jsonFaultOf(content, issue, issue.path)
  return { fault, text: jsonFaultText(fault, 'why') }
}

test.each([
  [{ ...valid, name: 7 }, '"name" must be a text, but is a number'],
  [{ ...valid, name: null }, '"name" must be a text, but is null'],
  [{ properties: [] }, '"name" is missing'],
  [{ ...valid, nmae: 'Role' }, '"nmae" is not known here'],
  [{ ...valid, properties: [{ type: 7 }] }, '"properties.0.type" is not as it should be (why)'],
  [{ ...valid, rank: 1.5 }, '"rank" is not as it should be (why)'],
  [[], 'it must be an object, but is a list'],
])('%j: %s', (content, text) => {
  expect(faultIn(content).text).toBe(text)
})

test.each(LANGUAGES)('the window says in %s what a field must be and what it is', async (language) => {
  const t = await strictTranslator(language)
  const { kind, ...params } = faultIn({ ...valid, name: 7 }).fault
  const [text, number] = [t('common:jsonValue.string'), t('common:jsonValue.number')]
  const said = t(`validation:adapters.project.load.field.${kind}`, { ...params, path: 'dt_Role.json' })
  for (const part of ['name', 'dt_Role.json', text, number]) expect(said).toContain(part)
  expect(said).not.toContain('$t')
})
