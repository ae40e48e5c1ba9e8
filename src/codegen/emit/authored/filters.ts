import type { RenderBudget } from './budget.ts'
import type { TemplateValue } from './scopes.ts'
import { AuthoredTemplateError } from './template-error.ts'
import { positionOf, type TemplateNode } from './template-nodes.ts'
import { textOf } from './values.ts'

type Arguments = readonly TemplateValue[]
type Filter = (value: TemplateValue, more: Arguments, node: TemplateNode, budget: RenderBudget) => TemplateValue

const refuse = (node: TemplateNode, message: string): never => {
  throw new AuthoredTemplateError(message, positionOf(node))
}

const elementsOf = (value: TemplateValue, node: TemplateNode): readonly TemplateValue[] | string =>
  typeof value === 'string' || Array.isArray(value) ? value : refuse(node, 'this filter takes a list or a text')

export const AUTHORED_FILTERS: ReadonlyMap<string, Filter> = new Map<string, Filter>([
  [
    'default',
    (value, [fallback, alsoEmpty]) => ((alsoEmpty === true ? value : value !== undefined) ? value : fallback),
  ],
  ['first', (value, _, node) => elementsOf(value, node)[0]],
  [
    'join',
    (value, [separator = ''], node, budget) => {
      const elements = elementsOf(value, node)
      const texts = typeof elements === 'string' ? [...elements] : elements.map((one) => textOf(one, node))
      const between = textOf(separator, node)
      budget.takeText(
        texts.reduce((sum, text) => sum + text.length + between.length, 0),
        node,
      )
      return texts.join(between)
    },
  ],
  ['last', (value, _, node) => elementsOf(value, node).at(-1)],
  ['length', (value, _, node) => elementsOf(value, node).length],
  ['lower', (value, _, node, budget) => budget.made(textOf(value, node).toLowerCase(), node)],
  [
    'replace',
    (value, [searched, replacement = ''], node, budget) => {
      const text = textOf(value, node)
      const [from, to] = [textOf(searched, node), textOf(replacement, node)]
      if (from === '') return refuse(node, 'the filter "replace" needs a text to look for')
      const parts = text.split(from)
      budget.takeText(text.length + (parts.length - 1) * to.length, node)
      return parts.join(to)
    },
  ],
  ['trim', (value, _, node, budget) => budget.made(textOf(value, node).trim(), node)],
  ['upper', (value, _, node, budget) => budget.made(textOf(value, node).toUpperCase(), node)],
])
