import { sourceText } from '#core/messages/labels/property-labels.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { ValueBinding } from '#core/model/bindings/value-binding.ts'
import type { ProjectPackage } from '#core/model/project/project-package.ts'
import type { MasterDataResource } from '#core/model/resources/master-data-resource.ts'
import type { UserDataResource } from '#core/model/resources/user-data-resource.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

type Holder = { readonly bound: ProjectPackage; readonly resource: MasterDataResource | UserDataResource }

/** What a binding says, in a few words. */
export function useBindingText({ bound, resource }: Holder): (binding: ValueBinding) => string {
  const t = useTranslate()
  const holder = { bound, resource }
  return (binding) => {
    switch (binding.kind) {
      case 'static':
        return typeof binding.value === 'string' ? binding.value : JSON.stringify(binding.value)
      case 'domainProperty':
        return sourceText(binding.source, holder, t)
      case 'domainPropertyKey':
        return sourceText(binding.source, holder, t) + binding.suffix
      case 'domainProperties':
        return NameList.format(
          t,
          binding.sources.map((source) => sourceText(source, holder, t)),
        )
      case 'skip':
      case 'resourceKey':
      case 'placeholder':
      case 'expression':
        return t(`pages:resource.source.kind.${binding.kind}`)
      case 'modelArrayDecode':
      case 'elementProjection':
      case 'transformDecode':
      case 'zuqRef':
        return t('pages:userDataResourceEditor.otherUse')
    }
  }
}
