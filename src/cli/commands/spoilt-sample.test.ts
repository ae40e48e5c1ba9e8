/*
 * Damages copies of the sample project one place at a time and checks that validation and
 * deployment agree about each copy. loadedProject reads the folder, errorsIn collects the
 * validation errors, and templatesOf prepares the templates, with undefined standing for a refused
 * project. The first test spoils whole parts of the project and also compares the templates with
 * those of the undamaged sample; the second spoils resources after the rows are deleted; the third
 * exchanges the properties that resources read. Each test works in its own temporary copy and
 * writes a file's original text back before it goes on to the next, so that only one file is
 * damaged at a time.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { buildProjectDeployTemplates } from '#core/deploy/template/preparation/export-entries.ts'
import type { Project } from '#core/model/project/project.ts'
import { effectsOf } from '#core/project-report/effects.ts'
import type { Finding } from '#core/validation/packages/findings.ts'
import { collectPackageValidationDetails } from '#core/validation/packages/package-details.ts'
import { filesIn } from '#fixtures/project-folders.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { copySampleProject, SAMPLE_PROJECT_DIR, SAMPLE_TEMPLATES_DIR } from '#fixtures/sample-project.ts'
import { spoiltCopiesOf } from '#fixtures/spoilt-copies.ts'
import { createProjectFolderRepository } from '#host/project-store/load/project-folder-repository.ts'

type Templates = Readonly<Record<string, string>>

/** Nothing when the folder is refused. */
async function loadedProject(projectDir: string): Promise<Project | undefined> {
  const loaded = await createProjectFolderRepository().load(projectDir, realCatalog)
  // A load that succeeds with diagnostics counts as refused too, so the checks after it see only
  // projects that loaded without complaint.
  return loaded.kind === 'failure' || loaded.value.diagnostics.length > 0 ? undefined : loaded.value.data.project
}

const errorsIn = (project: Project): readonly Finding[] =>
  Array.from(project, (pkg) => collectPackageValidationDetails({ pkg, project, catalog: realCatalog })).flatMap(
    ({ subjects, findingsOf }) => subjects.flatMap(findingsOf).filter(({ tier }) => tier === 'error'),
  )

/** An error neither refuses a package nor stops the generated code. */
const hasIdleError = (project: Project, errors: readonly Finding[]): boolean =>
  errors.some((error) => {
    // An error is idle only if it has neither effect; refusing a single package or stopping the
    // code is enough to justify it.
    const { refusedPackages, stopsCode } = effectsOf(error, { project, catalog: realCatalog })
    return refusedPackages.length === 0 && !stopsCode
  })

/** What is written for each package; nothing when the project is refused. */
function templatesOf(project: Project): Templates | undefined {
  const entries = buildProjectDeployTemplates(project, realCatalog)
  const templates: Record<string, string> = {}
  for (const { packageId, preparation } of entries) {
    // A package without resources is simply left out, but any other kind that is not ready makes
    // the whole result undefined: one refused package refuses the project.
    if (preparation.kind === 'ready') templates[`${packageId}.yaml`] = preparation.template.yaml
    else if (preparation.kind !== 'noResources') return undefined
  }
  return templates
}

/** The lines that are written now and were not. */
function newLinesOf(before: Templates, after: Templates): readonly string[] {
  const linesOf = (templates: Templates) => Object.values(templates).flatMap((text) => text.split('\n'))
  const old = new Set(linesOf(before))
  // Lines are compared with their indentation and trimmed only for the result, so a line that
  // merely moved deeper counts as new. From "a, b" to "a, c, c" the result is just "c". Lines that
  // vanished are not reported, which is why a changed template can give an empty list.
  return [...new Set(linesOf(after))].flatMap((line) => (old.has(line) ? [] : [line.trim()]))
}

// Each row names a part of the project and the only spoilt copies in it whose templates may differ
// from the sample's, with the new lines expected for each. An empty list still means a difference,
// one that only takes lines away; an empty record means that no copy that is sent may differ.
test.each<[string, Readonly<Record<string, readonly string[]>>]>([
  ['project.json', {}],
  [
    'packages/goods',
    {
      // A namespace needs no description, and an offer may cost or give nothing.
      'md_market/resource.json declaredBindings.1 removed': [],
      'md_market/resource.json declaredBindings.1.value null': ['Description: null'],
      'md_offer/resource.json actionPropertyBindings removed': ['consumeActions: []', 'acquireActions: []'],
      'md_offer/resource.json actionPropertyBindings.0 removed': ['consumeActions: []'],
      'md_offer/resource.json actionPropertyBindings.1 removed': ['acquireActions: []'],
    },
  ],
  ['packages/guilds', {}],
  ['packages/roles', {}],
  // The season leaves the guilds as large as they are.
  ['packages/season', { 'dt_GuildKind/clan.json overrides.prop_maxMembers removed': ['maximumMemberCount: 100'] }],
])(
  'whatever is missing in %s, the project is refused where a mark tells why, or the same is sent',
  async (part, expected) => {
    const projectDir = copySampleProject()
    // Registered before anything can fail, so the temporary folder goes away after a failed test
    // as well.
    onTestFinished(() => rmSync(projectDir, { recursive: true }))
    const sample = (await loadedProject(projectDir)) ?? expect.fail('the sample cannot be loaded')
    // The undamaged sample must have no errors and give the stored templates; otherwise an error
    // or a difference found below could not be put down to the damage.
    expect(errorsIn(sample)).toEqual([])
    const whole = templatesOf(sample) ?? expect.fail('the sample is refused')
    expect(whole).toEqual(filesIn(SAMPLE_TEMPLATES_DIR))
    const changed: Record<string, readonly string[]> = {}
    const unmarked: string[] = []
    const idle: string[] = []
    // The texts are read once, before any damage, and serve later to restore each file.
    const files = Object.entries(filesIn(projectDir)).filter(([file]) => file.startsWith(part))
    for (const [file, text] of files) {
      const path = join(projectDir, file)
      const rewrite = (content: string): void => {
        // Writing over a file is slow on some disks.
        rmSync(path)
        writeFileSync(path, content)
      }
      for (const [place, spoilt] of spoiltCopiesOf(JSON.parse(text))) {
        rewrite(JSON.stringify(spoilt))
        const project = await loadedProject(projectDir)
        // A folder that is turned down at loading has no project to validate or to prepare, so the
        // copy is passed over.
        if (project === undefined) continue
        const templates = templatesOf(project)
        const errors = errorsIn(project)
        // The project is refused here though no error tells the user why.
        if (errors.length === 0 && templates === undefined) unmarked.push(`${file} ${place}`)
        if (hasIdleError(project, errors)) idle.push(`${file} ${place}`)
        if (templates !== undefined && JSON.stringify(templates) !== JSON.stringify(whole)) {
          // The key keeps the last two parts of the path and adds the place, as in
          // "md_offer/resource.json actionPropertyBindings removed".
          changed[`${file.split('/').slice(-2).join('/')} ${place}`] = newLinesOf(whole, templates)
        }
      }
      // Without this the damage would carry over into the checks of the next file.
      rewrite(text)
    }
    // The findings are gathered over all copies and compared at the end, so a failure shows every
    // place concerned and not just the first.
    expect(changed).toEqual(expected)
    expect(unmarked).toEqual([])
    expect(idle).toEqual([])
  },
)

test('before there are rows, no error is told that stops nothing', async () => {
  const projectDir = copySampleProject()
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const files = Object.entries(filesIn(projectDir))
  // The list was read before this loop and still names the deleted files, but the loop below picks
  // only the resources, which remain on disk.
  for (const [file] of files) if (file.includes('/instances/')) rmSync(join(projectDir, file))
  const outcomes = { refused: 0, sent: 0 }
  for (const [file, text] of files.filter(([name]) => name.endsWith('/resource.json'))) {
    for (const [place, spoilt] of spoiltCopiesOf(JSON.parse(text))) {
      writeFileSync(join(projectDir, file), JSON.stringify(spoilt))
      const project = await loadedProject(projectDir)
      if (project === undefined) continue
      const isRefused = templatesOf(project) === undefined
      // The check holds both ways: errors without a refusal fail as much as a refusal without
      // errors. Being soft, it lets the remaining copies run and reports each place.
      expect.soft(errorsIn(project).length > 0, `${file} ${place}`).toBe(isRefused)
      outcomes[isRefused ? 'refused' : 'sent'] += 1
    }
    writeFileSync(join(projectDir, file), text)
  }
  // Guards against a test that proves nothing: if all copies were refused, or all sent, the
  // smaller count would be 0 and this would fail.
  expect(Math.min(outcomes.refused, outcomes.sent)).toBeGreaterThan(0)
})

/** As each type of the sample has them, with the id. */
const PROPERTIES = new Map<string, readonly string[]>(
  Object.entries(filesIn(join(SAMPLE_PROJECT_DIR, 'packages'))).flatMap(([file, text]) => {
    // Files outside the type folders give no entry. For a type that declares a and b the entry is
    // id, a, b, since the id can be read like a property but is not among the declared ones.
    if (!file.includes('/domain-types/')) return []
    const { id, declared } = JSON.parse(text)
    return [[id, ['id', ...declared.map((property: { readonly id: string }) => property.id)]]]
  }),
)

/** The resource with each property that it reads exchanged for each other one of the type. */
const reboundCopiesOf = (text: string): readonly string[] =>
  Array.from(text.matchAll(/(?<="typeId": "(\w+)"\s*\},\s*"propertyId": ")\w+/g)).flatMap(
    ({ 0: read, 1: typeId = '', index }) =>
      (PROPERTIES.get(typeId) ?? [])
        .filter((propertyId) => propertyId !== read)
        .map((propertyId) => text.slice(0, index) + propertyId + text.slice(index + read.length)),
  )

test('whatever property a field reads, the project is refused exactly where the resource or its rows have an error', async () => {
  const projectDir = copySampleProject()
  onTestFinished(() => rmSync(projectDir, { recursive: true }))
  const outcomes = { refused: 0, sent: 0 }
  for (const [file, text] of Object.entries(filesIn(projectDir))) {
    if (!file.endsWith('/resource.json')) continue
    for (const rebound of reboundCopiesOf(text)) {
      writeFileSync(join(projectDir, file), rebound)
      // An exchanged property must still load, unlike the damage in the other tests, so a refused
      // folder fails the test here instead of being skipped.
      const project = (await loadedProject(projectDir)) ?? expect.fail(`${file} cannot be loaded`)
      const isRefused = templatesOf(project) === undefined
      expect(errorsIn(project).length > 0, rebound).toBe(isRefused)
      outcomes[isRefused ? 'refused' : 'sent'] += 1
    }
    writeFileSync(join(projectDir, file), text)
  }
  // At least ten copies must fall on each side.
  expect(Math.min(outcomes.refused, outcomes.sent)).toBeGreaterThan(9)
})
