/*
 * Tests what a new property name does to packages that build on the one being edited. Conditions
 * refer to properties by name, so a rename has to be carried through the chain of extensions,
 * stopping where a package has a local name. The first tests compare the names in the packages
 * after a command. The later ones compare the English sentence shown when a name is taken or when
 * a package that would have to follow cannot be edited.
 */
import { expect, test } from 'vitest'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { createFindingNames } from '#core/messages/findings/finding-names.ts'
import { packageToSnapshotDto } from '#core/model/packages/package-snapshot.ts'
import type { PackageCommand } from '#core/model/project/edits/package-command.ts'
import type { Project } from '#core/model/project/project.ts'
import type { ApplicationError } from '#core/values/errors/application-error.ts'
import { DomainTypeId, PropertyId } from '#core/values/names/identifiers.ts'
import { buildProject, type ShortPackage, type ShortProject } from '#fixtures/project-builder.ts'
import { afterPackageCommands, runPackageCommand } from '#fixtures/run-package-command.ts'
import type { ShortOverlay, ShortType } from '#fixtures/short-form/types.ts'
import { strictTranslator } from '#fixtures/strict-translator.ts'
import { renameInheritedPropertyInPackage } from './aliases.ts'
import { addPropertyInPackage, updatePropertyInPackage } from './properties.ts'

/**
 * The real English texts are loaded once, so the refusals below are checked as a user reads them,
 * not by code.
 */
const translations = await strictTranslator('en')
const { errorLine } = errorWordingIn({ translations, names: createFindingNames(translations) })

/**
 * The type is called Item in each package of the fixtures, so this one ID fits whichever package a
 * command runs in.
 */
const typeId = DomainTypeId.trusted('dt_Item')
/**
 * The ID comes from the name in the fixture and outlives a rename: power remains prop_power after
 * it is called strength.
 */
const idOf = (name: string) => PropertyId.trusted(`prop_${name}`)
const rename = (name: string, to: string) =>
  updatePropertyInPackage({ typeId, propertyId: idOf(name), update: { name: to } })
const callLocally = (name: string, localName: string | null) =>
  renameInheritedPropertyInPackage({ typeId, sourcePropertyId: idOf(name), localName })
const add = (name: string) => addPropertyInPackage({ typeId, property: { id: idOf('new'), name } })

/** A property that applies only when another one has a value. */
const when = (propertyName: string) => ({
  type: 'int32',
  requirement: { kind: 'conditional', condition: { kind: 'isSet', propertyName }, requiredWhenMet: false },
})

/** The names of own properties in each package, those with a condition as "name: read". */
const namesIn = (project: Project) =>
  Object.fromEntries(
    Array.from(project, (pkg) => [
      pkg.id,
      packageToSnapshotDto(pkg)
        .domainTypes.flatMap(({ declared }) => declared)
        .map(({ name, requirement }) =>
          requirement.kind === 'conditional' && requirement.condition.kind === 'isSet'
            ? `${name}: ${requirement.condition.propertyName}`
            : name,
        )
        .join(', '),
    ]),
  )

/**
 * Here bonus reads power within the same type, while price is read by no condition and serves as
 * the property whose rename concerns nobody else.
 */
const properties = { power: 'int32', price: 'int32', bonus: when('power') }
/**
 * Extends the Item of the given package, which may itself be an extension; that is how a chain of
 * more than two packages comes about.
 */
const extension = (from: string, own: ShortType['properties'], more: Partial<ShortOverlay> = {}): ShortPackage => ({
  on: [from],
  overlays: { Item: { of: `${from}.Item`, properties: own, ...more } },
})

/**
 * A condition on power stands in each of the three packages, so one rename in base has to reach
 * event and, through it, late.
 */
const chain: ShortProject = {
  // The order of the packages is not that in which they build on each other.
  late: extension('event', { last: when('power') }),
  event: extension('base', { own: when('power') }),
  base: { types: { Item: { properties } } },
}

// The columns are the title, the packages, the package in which the command runs, the command and
// the names afterwards. Where event calls power force, a rename in base stops there: base shows
// strength, but event and late go on reading force. In the last row event has its own property in
// place of power, and that one is renamed along, so that it still takes the same place.
test.each<[string, ShortProject, string, PackageCommand<unknown, unknown>, object]>([
  [
    'a new name',
    chain,
    'base',
    rename('power', 'strength'),
    { base: 'strength, price, bonus: strength', event: 'own: strength', late: 'last: strength' },
  ],
  [
    'a local name',
    chain,
    'event',
    callLocally('power', 'force'),
    { base: 'power, price, bonus: power', event: 'own: force', late: 'last: force' },
  ],
  [
    'a new name where an extension has a local one',
    {
      ...chain,
      event: extension('base', { own: when('force') }, { renames: { power: 'force' } }),
      late: extension('event', { last: when('force') }),
    },
    'base',
    rename('power', 'strength'),
    { base: 'strength, price, bonus: strength', event: 'own: force', late: 'last: force' },
  ],
  [
    'its own name back',
    {
      ...chain,
      event: extension('base', { own: when('force') }, { renames: { power: 'force' } }),
      late: extension('event', { last: when('force') }),
    },
    'event',
    callLocally('power', null),
    { base: 'power, price, bonus: power', event: 'own: power', late: 'last: power' },
  ],
  [
    'a new name where an extension has replaced it',
    { ...chain, event: extension('base', { power: { id: 'prop_mine', type: 'int32' }, own: when('power') }) },
    'base',
    rename('power', 'strength'),
    { base: 'strength, price, bonus: strength', event: 'strength, own: strength', late: 'last: strength' },
  ],
])('conditions of all packages go on reading a property that gets %s', (_, packages, packageId, command, names) => {
  // The names of all packages are compared, so a change in the wrong package fails as well as one
  // that is missing.
  expect(namesIn(afterPackageCommands(buildProject(packages), packageId, command))).toEqual(names)
})

test('an edit of something else leaves the other packages as they are', () => {
  const before = buildProject(chain)
  const after = afterPackageCommands(before, 'base', rename('price', 'cost'))
  for (const id of ['event', 'late']) {
    // Looks for the same object, not equal content: a package that need not follow must not be
    // rebuilt.
    const packageOf = (project: Project) => Array.from(project).find((pkg) => pkg.id === id)
    expect(packageOf(after)).toBe(packageOf(before))
  }
})

/**
 * Gives the sentence of the refusal, or false when the command is accepted, so an expected false
 * below means success.
 */
const lineOf = (packages: ShortProject, packageId: string, command: PackageCommand<unknown, ApplicationError>) => {
  const refused = runPackageCommand(buildProject(packages), packageId, command)
  return refused.kind === 'failure' && errorLine(refused.error)
}

/**
 * The sentence names the package where the clash is, not the one being edited, and offers a free
 * name.
 */
const USED = 'In "late" another property of this type is called "speed". Use speed2.'

test.each([
  ['a new name', 'base', rename('power', 'speed')],
  ['a new property', 'base', add('speed')],
  ['a local name', 'event', callLocally('power', 'speed')],
])('%s is refused when an extension of an extension uses it', (_, packageId, command) => {
  // The name is taken in late in two ways: first by a property of its own, then as its local name
  // for price. Both have to be found from base and from event.
  const own = { ...chain, late: extension('event', { speed: 'int32' }) }
  expect(lineOf(own, packageId, command)).toBe(USED)
  const local = { ...chain, late: extension('event', {}, { renames: { price: 'speed' } }) }
  expect(lineOf(local, packageId, command)).toBe(USED)
})

test('a property may get the name that an extension gives it already', () => {
  // In event, power is already shown as force. Calling it force in base leaves one property of
  // that name, but calling price so would give event two.
  const event = extension('base', { own: when('force') }, { renames: { power: 'force' } })
  expect(lineOf({ ...chain, event }, 'base', rename('power', 'force'))).toBe(false)
  expect(lineOf({ ...chain, event }, 'base', rename('price', 'force'))).toContain('another property')
})

// Two reasons for which event would have to change: a condition that reads the old name, and an
// own property that replaces the inherited one through the same name.
test.each([
  [{ own: when('power') }, 'A condition in "event" uses the present name, and that package cannot be changed here.'],
  [
    { power: { id: 'prop_mine', type: 'int32' } },
    'A property in "event" takes the place of this one by its name, and that package cannot be changed here.',
  ],
])('a new name is refused when a package that cannot be edited would have to follow', (own, reason) => {
  // The origin npm makes event a package that cannot be edited. The late package is left out, so
  // that a refusal can come from event alone.
  const packages = { base: chain.base ?? {}, event: { ...extension('base', own), from: 'npm' as const } }
  expect(lineOf(packages, 'base', rename('power', 'strength'))).toBe(`${reason} Change its label instead.`)
  // Nothing in event depends on price, so the same locked package does not stand in the way of
  // renaming it.
  expect(lineOf(packages, 'base', rename('price', 'cost'))).toBe(false)
})
