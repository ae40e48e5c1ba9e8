/*
 * Gives the labels and notes of the economy page in the language of the window. Hooks supply the
 * lookups, and one memoised object holds the functions built on them, so that it is renewed when
 * the language, the catalog or a lookup changes. `card` relies on the other functions of that
 * object, and for some clusters on itself.
 */
import { useMemo } from 'react'
import { firstLine } from '#core/messages/labels/catalog-names.ts'
import { entryNameIn, modelNameIn } from '#core/messages/labels/resource-labels.ts'
import { languageOf } from '#core/messages/language.ts'
import { NameList } from '#core/messages/name-list.ts'
import type { KvxResourceLocation } from '#core/model/references/resource-location.ts'
import { assertNever } from '#core/values/invariant.ts'
import type { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { type ThingName, useThingNames } from '#ui/shell/hooks/use-thing-names.ts'
import { useCatalogStore } from '#ui/shell/stores/catalog-store.ts'
import type { FlowNode, RowNode } from './model/flow-graph.ts'

export type EconomyNames = {
  /**
   * The note is an empty string where there is nothing to add.
   */
  readonly card: (node: FlowNode) => { readonly label: string; readonly note: string }
  readonly resource: (resource: Pick<RowNode, 'packageId' | 'resourceId'>) => ThingName
  readonly package: (packageId: PackageId) => string
  readonly action: (name: UnverifiedKvxActionName) => string
  readonly model: (location: KvxResourceLocation) => string
  /** What one row of the model is. */
  readonly entry: (location: KvxResourceLocation) => string
  readonly field: (location: KvxResourceLocation, name: string) => string
}

/** What the things of the economy are called: as everywhere else in the window. */
export function useEconomyNames(): EconomyNames {
  const t = useTranslate()
  const language = languageOf(useLanguage())
  const catalog = useCatalogStore((state) => state.catalog)
  const thingName = useThingNames()
  const packageName = usePackageDisplayNameLookup()
  return useMemo((): EconomyNames => {
    // Held in a constant because `card` calls its sibling functions through it.
    const names: EconomyNames = {
      resource: ({ packageId, resourceId }) => thingName({ kind: 'masterDataResource', packageId, resourceId }),
      package: (packageId) => packageName(packageId) ?? packageId,
      action(name) {
        const description = catalog.getTransactionAction(name)?.description
        // An action that the catalog does not know, or has no description for, keeps its raw name.
        return (description && firstLine(description, language)) ?? name
      },
      model: (location) => modelNameIn(language, location, catalog),
      entry: (location) => entryNameIn(language, location, catalog),
      field(location, name) {
        const description = catalog.getModelFor(location)?.getProperty(name)?.description
        // The raw name also stands in when the model or the property is not found.
        return (description && firstLine(description, language)) ?? name
      },
      card(node) {
        switch (node.kind) {
          case 'row': {
            const { name, row, isActor, location } = node
            // Only an authored identity is asked for a type; all other rows are noted by what an
            // entry of their model is called.
            const type = row?.identity.kind === 'authored' ? row.identity.type : undefined
            // Comes before the other notes, so that being left out is told even for a row with a
            // type.
            if (node.isLeftOut) return { label: name, note: t('pages:economy.leftOut') }
            // An entry without a key has an empty name and goes by that of its resource. The type
            // is noted for actors alone.
            return {
              label: name === '' ? names.resource(node).label : name,
              note: isActor && type ? thingName({ kind: 'domainType', ...type }).label : names.entry(location),
            }
          }
          case 'cluster': {
            const { cluster } = node
            if (cluster.kind === 'package') return { label: names.package(cluster.packageId), note: '' }
            if (cluster.kind === 'packageService') {
              return { label: cluster.service, note: names.package(cluster.packageId) }
            }
            const { label, modelName = '' } = names.resource(cluster)
            // A card that stands for a whole resource has the name of the resource. What follows
            // is for cards that took the place of single rows, where the members have to say what
            // they are.
            if (!node.isAmongRows) return { label, note: modelName }
            // At most two names are shown: of gold, gems and keys, the label has the first two and
            // then `…`, while the note counts 3.
            const [first, second, ...others] = node.members
            // With a single member `second` is undefined and drops out here.
            const firstNames = [first, second].flatMap((member) => member?.name ?? [])
            return {
              // What players hold is known by its name, what gives or takes it by its type.
              label:
                node.isActor && first?.row
                  ? names.card(first).note
                  : `${NameList.format(t, firstNames)}${others.length === 0 ? '' : '…'}`,
              note: t('pages:economy.rowCount', { count: node.members.length }),
            }
          }
          case 'placeholder':
            // No single row stands behind it, so it is called what an entry of the model is
            // called.
            return {
              label: names.entry(node.location),
              note: t(node.isAmbiguous ? 'pages:economy.ambiguous' : 'pages:economy.notInProject'),
            }
          case 'realtime':
            return { label: t('pages:economy.realtime'), note: '' }
          default:
            // A new kind of node without a case above fails the type check here.
            return assertNever(node)
        }
      },
    }
    return names
  }, [t, language, catalog, thingName, packageName])
}
