/*
 * Gathers the naming hooks of the shell into the one `SectionNames` object that the section
 * builders use. Calling the hooks here lets those builders remain plain functions. The object is
 * memoized and changes only when one of the underlying naming functions does.
 */
import { useMemo } from 'react'
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import { ACTION_PROGRAM_PATH } from '#core/model/bindings/action-program.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useThingNames } from '#ui/shell/hooks/use-thing-names.ts'
import type { SectionNames } from './impact-sections.ts'

/** Names what sections list, each thing with the way to its page. */
export function useSectionNames(): SectionNames {
  const t = useTranslate()
  const nameOf = usePackageDisplayNameLookup()
  const thingName = useThingNames()
  const { placeText, lineIn } = useFindingWording()
  return useMemo(
    () => ({
      t,
      // The name carried by the reference itself steps in when the lookup has none for that id.
      packageName: ({ packageId, packageName }) => nameOf(packageId) ?? packageName,
      // The section builders destructure these functions and pass them on as bare callbacks, so
      // none of them may rely on `this`.
      itemOf(subject) {
        const { label, modelName: text } = thingName(subject)
        const suffix = text === undefined ? undefined : t('dialogs:deletion.inBrackets', { text })
        return { key: ProblemSubject.toKeyString(subject), label, suffix, to: subjectUrl(subject) }
      },
      fieldName({ resource: subject, binding }) {
        // The names are tried in order: a parameter name wins, then the action property, then
        // `ACTION_PROGRAM_PATH`. The `in` checks are needed because the variants of a binding do
        // not share these fields.
        const propertyName = 'actionPropertyName' in binding ? binding.actionPropertyName : undefined
        // A whole action is called by the field that it fills.
        const parameterName = 'parameterName' in binding ? binding.parameterName : (propertyName ?? ACTION_PROGRAM_PATH)
        return placeText({ subject, inside: { kind: 'field', parameterName } }, 'row')
      },
      errorItem(finding) {
        const { key, message: label, to } = lineIn('package')(finding)
        return { key, label, to }
      },
    }),
    [t, nameOf, thingName, placeText, lineIn],
  )
}
