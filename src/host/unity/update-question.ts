import { UNITY_GENERATED_DIRECTORY } from '#codegen/emit/layout/file-layout.ts'
import { replacedGuidLines } from '#core/messages/generation/renewed-metas.ts'
import { NameList } from '#core/messages/name-list.ts'
import { foreignCodeLine } from '#core/messages/packages/foreign-code.ts'
import type { Translate } from '#core/messages/translator.ts'
import type { NativeDialogs, ShellWindow } from '#host/shell/desktop-shell.ts'
import type { ManifestPlan } from './manifest-plan.ts'
import type { UpdateConsequences } from './update-folder.ts'

const MAX_NAMED = 10

type Question = UpdateConsequences & { readonly project: string; readonly manifest: ManifestPlan }

/** Asks before an update of a Unity project that people may want to think about. False when they turn back. */
export async function confirmUnityUpdate(
  { dialogs, window, t }: { readonly dialogs: NativeDialogs; readonly window: ShellWindow; readonly t: Translate },
  question: Question,
): Promise<boolean> {
  const button = await dialogs.messageBox({
    window,
    type: 'info',
    message: t('dialogs:native.unityUpdate.message', { project: question.project }),
    detail: unityUpdateDetail(question, t),
    buttons: [t('dialogs:native.unityUpdate.confirm'), t('dialogs:native.cancel')],
    defaultButton: 0,
    cancelButton: 1,
  })
  return button === 0
}

function unityUpdateDetail(
  { isFirst, removedFiles, references, replacedGuids, foreignCode, manifest }: Question,
  t: Translate,
): string {
  const { added, raised, addedRegistry, unverified } = manifest
  const files = removedFiles.map((path) => path.slice(UNITY_GENERATED_DIRECTORY.length + 1))
  const users = new Set(references?.scripts.flatMap(({ referencedBy }) => referencedBy))
  const unread = references?.unread ?? []
  const packages = [
    ...added.map(({ packageName, version }) =>
      t('dialogs:native.unityUpdate.addsPackage', { package: packageName, version }),
    ),
    ...raised.map(({ packageName, from, to }) =>
      t('dialogs:native.unityUpdate.raisesPackage', { package: packageName, from, to }),
    ),
    ...(addedRegistry ? [t('dialogs:native.unityUpdate.addsRegistry', { url: addedRegistry.url })] : []),
    ...unverified.map(({ packageName, source, minimumVersion }) =>
      t('dialogs:native.unityUpdate.needsVersion', { package: packageName, version: minimumVersion, source }),
    ),
  ]
  return [
    t('dialogs:native.unityUpdate.stays', { folder: UNITY_GENERATED_DIRECTORY }),
    ...(isFirst ? [t('dialogs:native.unityUpdate.needsSdk')] : []),
    ...(files.length > 0 ? ['', t('dialogs:native.unityUpdate.deletes', { files: capped(files, t) })] : []),
    ...(users.size > 0 ? [t('dialogs:native.unityUpdate.usedBy', { assets: capped([...users], t) })] : []),
    ...(unread.length > 0 ? [t('dialogs:native.unityUpdate.notSearched', { assets: capped(unread, t) })] : []),
    ...(replacedGuids.length > 0 ? ['', ...replacedGuidLines(replacedGuids, t, MAX_NAMED)] : []),
    ...(foreignCode.length > 0 ? ['', ...foreignCode.map((one) => foreignCodeLine(one, t))] : []),
    ...(packages.length > 0 ? ['', ...packages] : []),
  ].join('\n')
}

const capped = (names: readonly string[], t: Translate): string => NameList.formatCapped(t, names, MAX_NAMED)
