import { expect, test } from 'vitest'
import { translateFindings } from '#core/messages/findings/english-findings.ts'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { PropertyName } from '#core/values/names/names.ts'
import { valuesLeftOutLines } from './values-left-out.ts'

const note = (packageId: string) => ({
  type: { packageId: PackageId.trusted(packageId), domainTypeId: DomainTypeId.trusted('dt_Hero') },
  lists: [],
  propertyId: PropertyId.trusted('prop_note'),
  propertyName: PropertyName.trusted('note'),
})

test('only types of one’s own packages are to be edited for values that the game does not get', () => {
  const names = createFindingNames(translateFindings, { isAdded: (id) => id === 'added', type: () => 'Hero' })
  expect(valuesLeftOutLines([note('game'), note('added')], names)).toEqual([
    expect.stringMatching(/: Hero › note\. For those that it needs, set "bindingHint" /),
    expect.stringMatching(/: Hero › note\. If it needs them, use another version of the package "added", /),
  ])
  expect(valuesLeftOutLines([], names)).toEqual([])
})
