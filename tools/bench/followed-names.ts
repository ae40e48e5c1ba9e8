/*
 * Times the renaming of a row or a property in a project whose types carry conditions, against the
 * same renaming in a project without them. Each `RenamedProject` builds its project at the first
 * renaming and then keeps the result of the last one, so the renamings form a chain. Row and
 * property benches of one kind share an instance, and with it the project and the counter of
 * names. The time given covers the command and what is derived from the new project afterwards.
 */
import { updatePropertyInPackage } from '#core/editing/domain-type/commands/properties.ts'
import { getProjectCanonicalContext } from '#core/model/canonical-types/canonical-context.ts'
import type { DomainType } from '#core/model/domain-types/domain-type.ts'
import type { Project } from '#core/model/project/project.ts'
import { withMembers } from '#core/values/collections/collection.ts'
import { PropertyId } from '#core/values/names/identifiers.ts'
import { Result } from '#core/values/result.ts'
import { EditedRows } from '#fixtures/grid-edits.ts'
import { largeProject, largeProjectType } from '#fixtures/large-project.ts'
import { afterPackageCommands } from '#fixtures/run-package-command.ts'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import type { Bench } from './ratio.ts'

const TYPE = largeProjectType(20, 2)
const rows = new EditedRows('p20.P20Type2', 'p20')

/** Each type has a value that hangs on a row and on the price. */
function withConditions(type: DomainType): DomainType {
  // For a type called `P20Type2` the condition names the row `P20Type2_1`. The bench renames the
  // row that starts as `P20Type2_3`, so it changes a row that this condition does not name. The
  // property `price`, however, is the one that gets renamed.
  const condition = {
    kind: 'or',
    children: [
      { kind: 'eq', propertyName: 'next', value: `${type.name}_1` },
      { kind: 'gt', propertyName: 'price', value: 5 },
    ],
  } as const
  // Only the property called `name` gets the requirement; the others are handed back as the same
  // objects.
  const declared = type.declared.mapRevisions((property) =>
    property.name === 'name'
      ? { ...property, requirement: { kind: 'conditional', condition, requiredWhenMet: false } }
      : property,
  )
  return withMembers(type, { declared })
}

/** A project whose rows and properties get other names, one after the other. */
class RenamedProject {
  readonly #isConditional: boolean
  #opened: Project | undefined
  #names = 0
  /**
   * Has to follow each renaming, because the next one looks the row up by the name it has by then.
   */
  #rowId = 'P20Type2_3'

  constructor(isConditional: boolean) {
    this.#isConditional = isConditional
  }

  /**
   * Builds at the first read, so loading the module costs nothing and an unused instance stays
   * empty.
   */
  get #project(): Project {
    this.#opened ??= this.#open()
    return this.#opened
  }

  #open(): Project {
    const plain = largeProject({ packages: 40, types: 400, rows: 30_000, resources: true })
    if (!this.#isConditional) return plain
    // Walks over the packages of `plain` while the replaced ones gather in `project`; each step
    // therefore builds on the project of the step before.
    return Array.from(plain).reduce(
      (project, pkg) =>
        Result.unwrap(
          project.withReplacedPackage(pkg.withFields({ domainTypes: pkg.domainTypes.mapRevisions(withConditions) })),
        ),
      plain,
    )
  }

  #timeOf(rename: (project: Project, name: string) => Project): number {
    // Read before the clock starts, since the first read builds the whole project.
    const project = this.#project
    this.#names += 1
    const start = performance.now()
    const renamed = rename(project, `renamed${this.#names}`)
    // The results are dropped. Resolving the types of each package and building the canonical
    // context belong to the measured time, as they follow from the new names.
    for (const pkg of renamed) renamed.typeIndex.resolvedTypesInPackage(pkg)
    getProjectCanonicalContext(renamed, smallCatalog)
    const time = performance.now() - start
    this.#opened = renamed
    return time
  }

  /**
   * An arrow function in a field keeps its `this` when the bench list passes it on as a bare
   * function.
   */
  renameRow = async (): Promise<number> =>
    this.#timeOf((project, code) => {
      // The change is made with the old name before the new one is stored: first `P20Type2_3`
      // becomes `renamed1`, then `renamed1` becomes the next name.
      const changes = rows.set(project, this.#rowId, { code })
      this.#rowId = code
      return rows.apply(project, { type: 'BATCH_UPDATE', changes }).project
    })

  /**
   * Finds the property by its id, which is the same in each call, so nothing has to be remembered
   * between renamings as it is for a row.
   */
  renameProperty = async (): Promise<number> =>
    this.#timeOf((project, name) =>
      afterPackageCommands(
        project,
        TYPE.packageId,
        updatePropertyInPackage({
          typeId: TYPE.domainTypeId,
          propertyId: PropertyId.trusted('prop_price'),
          update: { name },
        }),
      ),
    )
}

const conditional = new RenamedProject(true)
const plain = new RenamedProject(false)

export const followedNames: readonly Bench[] = [
  {
    name: 'a row renamed among conditions that name others',
    floorName: 'the same in a project without conditions',
    bar: 1.1,
    rounds: 60,
    floor: plain.renameRow,
    measured: conditional.renameRow,
  },
  {
    name: 'a property renamed that a condition reads',
    floorName: 'the same in a project without conditions',
    bar: 1.2,
    rounds: 60,
    floor: plain.renameProperty,
    measured: conditional.renameProperty,
  },
]
