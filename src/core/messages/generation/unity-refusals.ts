import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import type { UnityManifestProblem, UnityRefusal } from '#core/contract/unity-channels.ts'
import { replacedGuidLines } from '#core/messages/generation/renewed-metas.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { Translate } from '#core/messages/translator.ts'
import { assertNever } from '#core/values/invariant.ts'

/** So many files of one kind are named. */
const MAX_NAMED = 10

/** So many generated files people may have to find and delete one by one. */
const MAX_DELETED = 20

/** Why no generated file was written, and what to do about it; never empty. */
export function unityProjectRefusalLines(refusal: UnityRefusal, t: Translate): readonly string[] {
  switch (refusal.kind) {
    case 'filesMissing':
      return [
        t('validation:unityRefusal.filesMissing', { folder: refusal.path, files: NameList.format(t, refusal.files) }),
      ]
    case 'folderIsFile':
    case 'folderMissing':
    case 'folderUnreadable':
      return [t(`validation:unityRefusal.${refusal.kind}`, { folder: refusal.path })]
    case 'insideUnityProject':
    case 'insidePackages':
      return [t(`validation:unityRefusal.${refusal.kind}`, { folder: refusal.path, project: refusal.projectFolder })]
    case 'folderBusy':
      return [t(refusal.localization.messageKey, refusal.localization.params)]
    case 'versionMissing':
    case 'nameUnusable':
    case 'notText':
      return [t(`validation:unityRefusal.${refusal.kind}`, { file: refusal.file })]
    case 'versionTooOld':
      return [t('validation:unityRefusal.versionTooOld', { version: refusal.version, lowest: refusal.lowest })]
    case 'neverOpened':
      return [t('validation:unityRefusal.neverOpened')]
    case 'credentialsMissing':
      return [t('validation:unityRefusal.credentialsMissing', { stack: refusal.stackName })]
    case 'manifestInvalid':
      return [formatUnityManifestProblem(refusal.problem, refusal.file, t)]
    case 'filesInTheWay':
      return linesOfFilesInTheWay(refusal, t)
    case 'movedOut': {
      const { folder, files } = refusal
      return [
        ...files.slice(0, MAX_NAMED).map((file) => t('validation:unityRefusal.movedOut', { file, folder })),
        ...remainder(files, t),
      ]
    }
    case 'writeProtected':
      return [
        ...refusal.files.slice(0, MAX_NAMED).map((file) => t('validation:unityRefusal.writeProtected', { file })),
        ...remainder(refusal.files, t),
      ]
    case 'fileUnreadable':
    case 'fileNotWritten': {
      const check = t(`validation:fileFailure.${refusal.reason}`)
      return [t(`validation:unityRefusal.${refusal.kind}`, { file: refusal.file, check })]
    }
    default:
      return assertNever(refusal)
  }
}

function formatUnityManifestProblem(problem: UnityManifestProblem, file: string, t: Translate): string {
  switch (problem.kind) {
    case 'dependencySourceInvalid':
      return t('validation:unityRefusal.manifest.dependencySourceInvalid', { file, package: problem.packageName })
    case 'scopedRegistryInvalid':
      return t('validation:unityRefusal.manifest.scopedRegistryInvalid', { file, position: problem.index + 1 })
    default:
      return t(`validation:unityRefusal.manifest.${problem.kind}`, { file })
  }
}

/**
 * Files that were generated once are named one by one: people delete these, and nothing else in the folder. Those that
 * scenes use come first, since whoever deletes them has to change the scenes as well. Where Git ignores what stands
 * beside files, all of them are concerned, and hundreds of lines would hide what to do.
 */
function linesOfFilesInTheWay(
  { files, generated, replacedGuids }: Extract<UnityRefusal, { readonly kind: 'filesInTheWay' }>,
  t: Translate,
): readonly string[] {
  const lost = (file: string) => t('validation:unityRefusal.metaLost', { file })
  const used = Map.groupBy(replacedGuids, ({ file }) => file)
  const folder = UNITY_GENERATED_DIRECTORY
  return [
    ...files.slice(0, MAX_NAMED).map((file) => t('validation:unityRefusal.fileInTheWay', { file })),
    ...remainder(files, t),
    ...(generated.length > MAX_DELETED
      ? [
          t('validation:unityRefusal.metasLost', { count: generated.length, folder }),
          ...replacedGuidLines(replacedGuids, t),
        ]
      : [
          ...Array.from(used, ([file, ofFile]) => [lost(file), ...replacedGuidLines(ofFile, t)]).flat(),
          ...generated.filter((file) => !used.has(file)).map(lost),
        ]),
  ]
}

const remainder = ({ length }: readonly string[], t: Translate): readonly string[] =>
  length > MAX_NAMED ? [t('common:label.nameListMore', { count: length - MAX_NAMED })] : []
