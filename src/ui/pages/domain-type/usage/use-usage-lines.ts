import { useMemo } from 'react'
import { placeOfUsage } from '#core/editing/domain-type/views/property-usages.ts'
import { placeUrl } from '#core/messages/findings/finding-places.ts'
import type { Translate } from '#core/messages/translator.ts'
import { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { FindingPlace } from '#core/rows/checks/finding-place.ts'
import type { PropertyUsageSite } from '#core/transforms/resource-facts/usage-sites.ts'
import { useTranslate } from '#ui/kit/use-translate.ts'
import { usePackagePage } from '#ui/pages/package/use-package-page.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingWording } from '#ui/shell/hooks/use-finding-wording.ts'
import { useThingNames } from '#ui/shell/hooks/use-thing-names.ts'

export type UsageLine = {
  readonly key: string
  readonly label: string
  readonly secondaryLabel?: string | undefined
  readonly subject: ProblemSubject
  readonly to: string | undefined
}

/** Words uses, each with the way to its place. Things of other packages are told with theirs. */
export function useUsageLines() {
  const t = useTranslate()
  const { pkg, project } = usePackagePage()
  const packageName = usePackageDisplayNameLookup()
  const thingName = useThingNames()
  const { placeText } = useFindingWording()
  return useMemo(() => {
    const lineOf = (place: FindingPlace, label: string, ...others: readonly (string | undefined)[]): UsageLine => {
      const { subject } = place
      const owner = subject.packageId === pkg.id ? undefined : packageName(subject.packageId)
      const known = [...others, owner].filter((text) => text !== undefined)
      return {
        key: `${ProblemSubject.toKeyString(subject)}/${label}`,
        label,
        secondaryLabel: known.length === 0 ? undefined : known.join(' · '),
        subject,
        to: placeUrl(place),
      }
    }
    const lineOfThing = (subject: ProblemSubject, detail?: string): UsageLine => {
      const { label, modelName } = thingName(subject)
      return lineOf({ subject }, label, modelName, detail)
    }
    return {
      lineOfThing: (subject: ProblemSubject) => lineOfThing(subject),
      lineOfPlace: (place: FindingPlace) => lineOf(place, placeText(place, 'package')),
      lineOfSite(site: PropertyUsageSite): UsageLine {
        const place = placeOfUsage(project, site)
        if (site.kind === 'mountScope' && site.determination === 'determined') {
          return lineOfThing(place.subject, t('pages:domainTypeEditor.usage.scope', { type: site.ancestor.typeName }))
        }
        const field = fieldLabel(site, placeText(place, 'row'), t)
        if (field === '') return lineOfThing(place.subject)
        const { label, modelName } = thingName(place.subject)
        return lineOf(place, field, label, modelName)
      },
    }
  }, [t, pkg.id, project, packageName, thingName, placeText])
}

/** What a resource takes the value for, or gives it from. */
function fieldLabel(site: PropertyUsageSite, field: string, t: Translate): string {
  if (!('source' in site)) return field
  switch (site.source.kind) {
    case 'existence':
      return t('pages:domainTypeEditor.usage.existence')
    case 'arrayMembership':
      return t('pages:domainTypeEditor.usage.membership', { field })
    case 'zuqRef': {
      const { parameterName, extractedKeyName } = site.source
      return t('pages:domainTypeEditor.usage.resourceName', { field: `${parameterName}.${extractedKeyName}` })
    }
    default:
      return field
  }
}
