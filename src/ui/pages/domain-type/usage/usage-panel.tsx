import type { DomainTypeId, PackageId, PropertyId } from '#core/values/names/identifiers.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'

/** What is selected on the page of a type: the type itself, or one of its properties. */
export type UsageSubject = {
  readonly packageId: PackageId
  readonly typeId: DomainTypeId
  readonly typeName: string
  readonly property?: { readonly id: PropertyId; readonly name: string }
}

export function UsagePanel({ subject: { typeName, property } }: { subject: UsageSubject }) {
  const t = useTranslate()
  const name = property?.name ?? typeName
  return (
    <section data-testid="usage-panel" className="min-h-0 flex-1 overflow-y-auto px-4 py-2">
      <h2 className="font-semibold">{t('pages:domainTypeEditor.usage.title', { name })}</h2>
    </section>
  )
}
