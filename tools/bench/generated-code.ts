/*
 * Times the generation of C# from large projects: in one go, in steps, and again with the texts of
 * an earlier run at hand. Each bench function builds or edits its project before the clock starts
 * and gives back its own milliseconds, so only generating counts. `generate` does the work for all
 * of them except `longestStep`, which drives the run itself to time the steps one by one.
 */
import { executeGeneration, generationRun } from '#codegen/emit/run/generation-run.ts'
import { RenderedTexts } from '#codegen/emit/run/package-files.ts'
import { PackageCollection } from '#core/model/packages/package.ts'
import { Project } from '#core/model/project/project.ts'
import { Result } from '#core/values/result.ts'
import { syntax } from '#fixtures/csharp-syntax.ts'
import { largeProject, largeProjectType, withPriceInFirstRow } from '#fixtures/large-project.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { generatedFiles } from './generated-files.ts'
import type { Bench } from './ratio.ts'

/**
 * The number of rows stays at 30,000 whatever is asked for. Between 20 packages with 200 types and
 * 40 with 400, only packages and types double.
 */
const projectOf = (packages: number, types: number) =>
  largeProject({ packages, types, rows: 30_000, keys: true, resources: true })

const generateAssets = (rows: number) => async () =>
  generate(largeProject({ packages: 40, types: 400, rows, keys: true, resources: true, assets: true }))

/** Gives the milliseconds. */
function generate(project: Project, texts = new RenderedTexts()): number {
  // The project was built while the arguments were evaluated, before this line. Without a second
  // argument `texts` is new in each call, so nothing rendered earlier can be reused.
  const start = performance.now()
  const outcome = executeGeneration({ project, catalog: realCatalog, syntax, templateParser: undefined, texts })
  // A failed run may end early, and its short time would pass for a good one.
  if (outcome.kind === 'failure') throw new Error('The large project generates no code')
  return performance.now() - start
}

const generateFirst = (packages: number, types: number) => async () => generate(projectOf(packages, types))

/** After the edit of a row in the first type of a package. */
const generateAgain = (packageNumber: number) => {
  // These three live as long as the returned function, and each call of `generateAgain` has its
  // own. The benches for packages 1 and 2 thus share neither texts nor project.
  const texts = new RenderedTexts()
  let edited: Project | undefined
  let price = 0
  return async () => {
    // The first round generates once without being timed, to fill `texts`; what is measured is
    // always a run after an edit.
    if (edited === undefined) {
      edited = projectOf(40, 400)
      generate(edited, texts)
    }
    // A price that rises with each call makes sure that the cell really changes.
    price += 1
    edited = withPriceInFirstRow(edited, largeProjectType(packageNumber, 1), price)
    return generate(edited, texts)
  }
}

/** Gives the milliseconds of the longest step, after which a window can draw again. */
async function longestStep(): Promise<number> {
  const run = generationRun({ project: projectOf(40, 400), catalog: realCatalog, syntax, templateParser: undefined })
  let longest = 0
  for (;;) {
    // The clock starts anew for each step, and the last one counts too, as `done` is looked at
    // afterwards. Steps of 4, 9 and 6 milliseconds give 9, not 19.
    const start = performance.now()
    const step = run.next()
    longest = Math.max(longest, performance.now() - start)
    if (step.done) return longest
  }
}

/** The first package has a third of all rows, and builds on no other one. */
async function generateDearestPackage(): Promise<number> {
  // Takes the first package by iterating over the project. The new project below holds it alone,
  // which works only because it needs no other package.
  const [dearest] = projectOf(40, 400)
  return generate(new Project(Result.unwrap(PackageCollection.from(dearest ? [dearest] : []))))
}

export const generatedCode: readonly Bench[] = [
  {
    name: 'the longest freeze of a window that generates the C# of a large project',
    floorName: 'generating its dearest package alone',
    bar: 1,
    rounds: 5,
    floor: generateDearestPackage,
    measured: longestStep,
  },
  {
    name: 'generate the C# of a large project again after the edit of a cell',
    floorName: 'generating it first',
    bar: 0.2,
    rounds: 5,
    floor: generateFirst(40, 400),
    measured: generateAgain(2),
  },
  {
    name: 'the same where the type has 10,000 rows',
    floorName: 'generating it first',
    bar: 0.3,
    rounds: 5,
    floor: generateFirst(40, 400),
    measured: generateAgain(1),
  },
  {
    name: 'generate the C# of twice as many packages',
    floorName: 'generating that of half the project',
    bar: 2.5,
    rounds: 9,
    floor: generateFirst(20, 200),
    measured: generateFirst(40, 400),
  },
  {
    name: 'generate a project with 30,000 rows in assets',
    floorName: 'generating one with 3,000',
    bar: 12,
    rounds: 3,
    floor: generateAssets(3000),
    measured: generateAssets(30_000),
  },
  generatedFiles,
]
