import { translateEnglish } from '#core/messages/english.ts'
import { errorWordingIn } from '#core/messages/errors/error-wording.ts'
import { formatRestoreFailure } from '#core/messages/errors/restore-failure.ts'
import type { ActionTransform } from '#core/model/action-transforms/action-transform.ts'
import {
  actionTransformStructuralSeverity,
  collectTransformStructuralIssues,
} from '#core/model/action-transforms/transform-structure.ts'
import { type CodeTemplate, CodeTemplateCollection } from '#core/model/package-sources/code-template.ts'
import type { Package } from '#core/model/packages/package.ts'
import {
  buildPackageFromContents,
  type PackageContentProblem,
  type PackageContents,
  type PackageHead,
} from '#core/model/packages/package-contents.ts'
import type { RestoreFailure } from '#core/values/errors/application-error.ts'
import { restoreFailureOf } from '#core/values/errors/application-error-mapping.ts'
import type { RestoreError } from '#core/values/errors/restore-error.ts'
import type { RestoreRejection } from '#core/values/errors/restore-rejection.ts'
import { fileNameKey } from '#core/values/names/file-name.ts'
import type { Result } from '#core/values/result.ts'
import { ProjectLoadDiagnostics } from '#host/packages/load-diagnostics.ts'
import type { PackageFinding, PackagePart } from './package-finding.ts'
import type { PackageCoordinates } from './restore-manifest.ts'

type Restored<Item> = Result<Item, RestoreError> & { readonly rejections?: readonly RestoreRejection[] }

type Contents = Omit<PackageContents, 'codeTemplates'> & { readonly codeTemplates: readonly CodeTemplate[] }

/** The parts of one package that have been restored, each with its file, and what was wrong with the others. */
export class RestoredParts {
  readonly findings: PackageFinding[] = []
  readonly #coordinates: PackageCoordinates
  readonly #fileOf: (record: object) => string
  readonly #files = new Map<object, string>()

  constructor(coordinates: PackageCoordinates, fileOf: (record: object) => string) {
    this.#coordinates = coordinates
    this.#fileOf = fileOf
  }

  /** Pauses after each record. */
  *restore<Stored extends object, Item extends object>(
    part: PackagePart,
    records: Iterable<Stored>,
    restore: (record: Stored) => Restored<Item>,
  ): Generator<undefined, readonly Item[]> {
    const items: Item[] = []
    for (const record of records) {
      const restored = restore(record)
      const file = this.#fileOf(record)
      if (restored.kind === 'success') {
        items.push(restored.value)
        this.#files.set(restored.value, file)
        for (const { error } of restored.rejections ?? []) this.#addRejection(part, file, error)
      } else {
        this.#addFailure(part, file, restored.error)
      }
      yield
    }
    return items
  }

  /** Nothing when parts claim what only one of them may have. */
  build(head: PackageHead, contents: Contents): Package | undefined {
    const codeTemplates = CodeTemplateCollection.from(contents.codeTemplates)
    if (codeTemplates.kind === 'failure') {
      const name = codeTemplates.error.value
      const entries = contents.codeTemplates.filter(
        ({ outputFileName }) => fileNameKey(outputFileName) === fileNameKey(name),
      )
      this.#addDuplicates('codeTemplates', name, entries)
      return undefined
    }
    const built = buildPackageFromContents(head, { ...contents, codeTemplates: codeTemplates.value })
    if (built.kind === 'success') return built.value
    for (const problem of built.error) {
      this.#addDuplicates(PART_OF_COLLECTION[problem.collection], claimedText(problem), problem.entries)
    }
    return undefined
  }

  /** What the editor marks as a warning; errors there are work that is not finished. */
  warnOfTransforms(transforms: readonly ActionTransform[]): void {
    for (const transform of transforms) {
      for (const issue of collectTransformStructuralIssues(transform)) {
        if (actionTransformStructuralSeverity(issue) === 'error') continue
        const file = this.#files.get(transform) ?? transform.id
        const text = { key: 'transformChoiceMissing', params: { transformName: transform.name, path: file } } as const
        const diagnostic = ProjectLoadDiagnostics.schemaMismatch([file], text)
        this.findings.push({ part: 'actionTransforms', severity: 'warning', diagnostic })
      }
    }
  }

  #addFailure(part: PackagePart, file: string, error: RestoreError): void {
    const { id: packageId, name: packageName } = this.#coordinates
    const restore = { ...restoreFailureOf(error), file, package: { packageId, packageName } }
    const reason = (part === 'uiComponents' && conditionRefusal(error)) || restoreFailureReason(restore)
    this.#add(part, ProjectLoadDiagnostics.restoreFailed([file], reason, restore))
  }

  #addRejection(part: PackagePart, file: string, error: RestoreError): void {
    const text = { key: 'partUnreadable', params: { path: file, cause: restoreReason(error) } } as const
    this.#add(part, ProjectLoadDiagnostics.bindingPartialFailure([file], text))
  }

  #addDuplicates(part: PackagePart, name: string, entries: readonly object[]): void {
    const [first = '', ...others] = entries.map((entry) => this.#files.get(entry) ?? '')
    const text = { key: 'duplicateName', params: { path: first, name, others: others.join(', ') } } as const
    this.#add(part, ProjectLoadDiagnostics.duplicateId([first, ...others], text))
  }

  #add(part: PackagePart, diagnostic: PackageFinding['diagnostic']): void {
    this.findings.push({ part, severity: 'error', diagnostic })
  }
}

/** Why something stored, or made to be stored, cannot be read. */
export const restoreReason = (error: RestoreError): string => restoreFailureReason(restoreFailureOf(error))

/** As the window words it. */
function restoreFailureReason(restore: RestoreFailure): string {
  const { causes } = formatRestoreFailure(translateEnglish, restore, (refusal) => {
    const { headline, details } = errorWordingIn({ translations: translateEnglish }).errorParts(refusal)
    return [headline, ...details]
  })
  return causes.join('. ')
}

/** Conditions are what nests in a UI component. */
function conditionRefusal({ problem }: RestoreError): string | undefined {
  if (problem.kind !== 'invalidValue') return undefined
  if (problem.reason === 'depthLimitExceeded') return 'UI condition tree exceeds the input depth limit'
  return problem.reason === 'circularReference' ? 'Cyclic UI condition tree' : undefined
}

const PART_OF_COLLECTION: Readonly<Record<PackageContentProblem['collection'], PackagePart>> = {
  domainTypes: 'domainTypes',
  masterDataResources: 'masterDataResources',
  userDataResources: 'userDataResources',
  authoredInstances: 'instances',
  overlayInstances: 'instances',
  actionTransforms: 'actionTransforms',
  uiComponents: 'uiComponents',
}

function claimedText(problem: PackageContentProblem): string {
  if ('name' in problem) return problem.name
  if ('id' in problem) return problem.id
  return 'rowKey' in problem ? problem.rowKey : problem.sourceInstanceId
}
