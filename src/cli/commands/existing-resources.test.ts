/*
 * Checks how stacks are searched for one that declares an existing resource, how the result is
 * worded, and how many resources the template parser finds in odd input. The search runs against a
 * stub client, so the template of a stack arrives either with the listing or through a `getStack`
 * call.
 */
import { expect, test } from 'vitest'
import { backendFailure } from '#host/backend/backend-failure.ts'
import { parseTemplateResources } from '#host/backend/sessions/template-resources.ts'
import { explainExistingResources, findDeclaringStacks } from './existing-resources.ts'

const template = (name: string): string =>
  `Resources:\n  Any:\n    Type: KVX::Quest::Namespace\n    Properties:\n      Name: ${name}\n`

const wanted = [{ type: 'KVX::Quest::Namespace', name: 'quests' }]
/**
 * A flow mapping that is opened and not closed, which a YAML parser rejects.
 */
const NOT_YAML = '{'

/** Reads the templates that the listing does not carry; a name without one cannot be reached. */
const reader = (templates: Readonly<Record<string, string>>) => ({
  getStack: async ({ stackName = '' }) => {
    if (stackName in templates) return { item: { template: templates[stackName] } }
    throw backendFailure(stackName === 'gone' ? 'NOT_FOUND' : 'NETWORK')
  },
})

const stack = (name: string, listedTemplate?: string, status = 'CREATE_COMPLETE') => ({
  name,
  status,
  template: listedTemplate,
})

// The stack `deployed` is the one being deployed, so it is left out although its template declares
// quests. In the second case `gone` answers NOT_FOUND and counts as a stack that declares nothing,
// which leaves no gap to report. In the third, the bad template of `a` lets the search go on,
// `unreachable` ends it, and `b` is not reached.
test.each([
  [
    'the stacks that declare it, from the listing or read',
    [stack('deployed', template('quests')), stack('a', template('quests')), stack('b'), stack('c', template('other'))],
    { b: template('quests') },
    'is declared by a (CREATE_COMPLETE), b (CREATE_COMPLETE)',
  ],
  [
    'that nobody declares it, when every stack was read',
    [stack('a', template('other')), stack('gone'), stack('old', template('quests'), 'DELETE_COMPLETE')],
    {},
    'is in the KVX project already, but no template of the stacks declares it: another tool created it, or the stack ' +
      'that did no longer declares it.',
  ],
  [
    'what could not be read; one unreadable stack ends the search',
    [stack('a'), stack('unreachable'), stack('b', template('quests'))],
    { a: NOT_YAML },
    'is in the KVX project already, and no template KVX Varn read declares it, but the template of a does not parse as ' +
      'YAML, and the template of unreachable could not be read (KVX_NETWORK), and KVX Varn searched only 0 of the stacks.',
  ],
])('an existing resource is explained by %s', async (_, stacks, templates, explanation) => {
  const search = await findDeclaringStacks(reader(templates), { stacks, truncated: false }, 'deployed')
  expect(explainExistingResources(wanted, search)).toEqual([`  quests (KVX::Quest::Namespace) ${explanation}`])
})

// Undefined means that the text did not parse, 0 that it parsed without a usable resource. In the
// reference case C adds nothing, as it has no properties, so the 1 is A.
test.each([
  ['no text', '', 0],
  ['resources as a list', 'Resources: [a]', 0],
  ['a resource without properties', 'Resources: {A: {Type: T}}', 0],
  ['a name that is a reference', 'Resources: {A: {Type: T, Properties: {Name: !Ref B}}, C: {Type: T}}', 1],
  ['text that is not YAML', NOT_YAML, undefined],
  ['an alias that names nothing', 'Resources: *missing', undefined],
])('a template with %s', (_, text, count) => {
  expect(parseTemplateResources(text)?.size).toBe(count)
})
