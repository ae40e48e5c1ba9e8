import type { RenderBudget } from './budget.ts'
import { AUTHORED_FILTERS } from './filters.ts'
import { MISSING, type ScopeStack, type TemplateValue } from './scopes.ts'
import { AuthoredTemplateError } from './template-error.ts'
import {
  partOf,
  partsOf,
  plainName,
  positionOf,
  requirePart,
  type TemplateNode,
  unsupported,
} from './template-nodes.ts'
import { compareOrdered, lookupProperty, looselyEqual, textOf } from './values.ts'

export type Rendering = { readonly scopes: ScopeStack; readonly budget: RenderBudget }

type Evaluate = (node: TemplateNode, rendering: Rendering) => TemplateValue

const refuse = (node: TemplateNode, message: string): never => {
  throw new AuthoredTemplateError(message, positionOf(node))
}

const valueAt = (node: TemplateNode, member: string, rendering: Rendering): TemplateValue =>
  evaluateExpression(requirePart(node, member), rendering)

const operation: Evaluate = (node, rendering) =>
  evaluateBinary(node, valueAt(node, 'left', rendering), valueAt(node, 'right', rendering), rendering.budget)

const existing: Evaluate = (node, rendering) => {
  const value = resolve(node, rendering)
  return value === MISSING ? refuse(node, `"${pathOf(node)}" does not exist`) : value
}

/** What may stand where a value is needed. */
const EXPRESSIONS: ReadonlyMap<string, Evaluate> = new Map<string, Evaluate>([
  ['Literal', (node) => literalOf(node)],
  ['Symbol', existing],
  ['LookupVal', existing],
  [
    'Group',
    (node, rendering) => {
      const [inner, ...others] = partsOf(node)
      return inner === undefined || others.length > 0 ? unsupported(node) : evaluateExpression(inner, rendering)
    },
  ],
  ['Array', (node, rendering) => partsOf(node).map((element) => evaluateExpression(element, rendering))],
  ['And', (node, rendering) => valueAt(node, 'left', rendering) && valueAt(node, 'right', rendering)],
  ['Or', (node, rendering) => valueAt(node, 'left', rendering) || valueAt(node, 'right', rendering)],
  ['Not', (node, rendering) => !valueAt(node, 'target', rendering)],
  ['Neg', (node, rendering) => -numberOf(valueAt(node, 'target', rendering), node)],
  [
    'InlineIf',
    (node, rendering) => {
      if (valueAt(node, 'cond', rendering)) return valueAt(node, 'body', rendering)
      const other = partOf(node, 'else_')
      return other && evaluateExpression(other, rendering)
    },
  ],
  ...['Concat', 'Add', 'Sub', 'Mul', 'Div', 'FloorDiv', 'Mod', 'Pow'].map((name) => [name, operation] as const),
  ['Compare', comparison],
  ['Filter', applyFilter],
])

export function evaluateExpression(node: TemplateNode, rendering: Rendering): TemplateValue {
  rendering.budget.takeStep(node)
  const evaluate = EXPRESSIONS.get(node.typename)
  return evaluate === undefined ? unsupported(node) : evaluate(node, rendering)
}

function literalOf(node: TemplateNode): TemplateValue {
  const { value } = node
  if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') return value
  return value === null ? value : unsupported(node)
}

/** Gives no value for a name or member that is not there, where others fail. */
function evaluateOptionalExpression(node: TemplateNode, rendering: Rendering): TemplateValue {
  if (node.typename !== 'Symbol' && node.typename !== 'LookupVal') return evaluateExpression(node, rendering)
  const value = resolve(node, rendering)
  return value === MISSING ? undefined : value
}

/** Of a name, or of a member behind it. */
function resolve(node: TemplateNode, rendering: Rendering): TemplateValue | typeof MISSING {
  rendering.budget.takeStep(node)
  if (node.typename === 'Symbol') return rendering.scopes.lookup(plainName(node))
  const target = evaluateOptionalExpression(requirePart(node, 'target'), rendering)
  const key = textOf(valueAt(node, 'val', rendering), node)
  return lookupProperty(target, key, node)
}

function pathOf(node: TemplateNode): string {
  const [target, key] = [partOf(node, 'target'), partOf(node, 'val')]
  return target && key ? `${pathOf(target)}.${pathOf(key)}` : String(node.value ?? node.typename)
}

const numberOf = (value: TemplateValue, node: TemplateNode): number =>
  typeof value === 'number' ? value : refuse(node, 'only numbers can be calculated with')

function evaluateBinary(
  node: TemplateNode,
  left: TemplateValue,
  right: TemplateValue,
  budget: RenderBudget,
): TemplateValue {
  const isText = typeof left === 'string' || typeof right === 'string'
  if (node.typename === 'Concat' || (node.typename === 'Add' && isText)) {
    return budget.made(textOf(left, node) + textOf(right, node), node)
  }
  const [a, b] = [numberOf(left, node), numberOf(right, node)]
  switch (node.typename) {
    case 'Add':
      return a + b
    case 'Sub':
      return a - b
    case 'Mul':
      return a * b
    case 'Div':
      return a / b
    case 'FloorDiv':
      return Math.floor(a / b)
    case 'Mod':
      return a % b
    case 'Pow':
      return a ** b
    default:
      return unsupported(node)
  }
}

/** Several in a row hold when each of them does. */
function comparison(node: TemplateNode, rendering: Rendering): boolean {
  let left = valueAt(node, 'expr', rendering)
  return partsOf(node, 'ops').every((operand) => {
    const right = valueAt(operand, 'expr', rendering)
    const holds = compare(String(operand.type), left, right, operand)
    left = right
    return holds
  })
}

function compare(operator: string, left: TemplateValue, right: TemplateValue, node: TemplateNode): boolean {
  switch (operator) {
    case '==':
      return looselyEqual(left, right)
    case '!=':
      return !looselyEqual(left, right)
    case '===':
      return left === right
    case '!==':
      return left !== right
    case '>':
      return compareOrdered(left, right, node) > 0
    case '>=':
      return compareOrdered(left, right, node) >= 0
    case '<':
      return compareOrdered(left, right, node) < 0
    case '<=':
      return compareOrdered(left, right, node) <= 0
    default:
      return refuse(node, `unsupported comparison operator: ${operator}`)
  }
}

function applyFilter(node: TemplateNode, rendering: Rendering): TemplateValue {
  const name = plainName(requirePart(node, 'name'))
  const filter = AUTHORED_FILTERS.get(name)
  const [filtered, ...others] = partsOf(requirePart(node, 'args'))
  if (filter === undefined || filtered === undefined) return refuse(node, `unsupported filter: ${name}`)
  const value =
    name === 'default' ? evaluateOptionalExpression(filtered, rendering) : evaluateExpression(filtered, rendering)
  return filter(
    value,
    others.map((argument) => evaluateExpression(argument, rendering)),
    node,
    rendering.budget,
  )
}
