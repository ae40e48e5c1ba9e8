import { Check, Plus } from 'lucide-react'
import { useRef } from 'react'
import { type Feature, FeatureCatalog, type FeatureIndex } from '#core/editing/packages/feature-catalog.ts'
import { NameList } from '#core/messages/name-list.ts'
import { APP_VERSION } from '#core/values/app-identity.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { takeFreeFocus, useOnceGone } from '#ui/kit/dialogs/use-focus-return.ts'
import { BoxedLine, BoxedList, BoxedPage } from '#ui/kit/layout/boxed-list.tsx'
import { PageHeader } from '#ui/kit/layout/page-header.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { textIn, UnreadFeatures } from '#ui/pages/packages/add/features-dialog.tsx'
import { useFeatureList } from '#ui/pages/packages/add/use-feature-list.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { NextButton } from './next-button.tsx'
import { useFeatures } from './use-features.ts'
import { useSimpleGame } from './use-simple-game.ts'

/** Ready-made parts of a game, to be added to the open one. */
export function SimpleFeaturesPage() {
  const t = useTranslate()
  const { project } = useProjectPage()
  const [list, readList] = useFeatureList()
  const shown = useSimpleGame()
  const features = list?.kind === 'success' ? list.value : undefined
  const count = Array.from(features?.keys() ?? []).filter((id) => project.packages.has(id)).length
  return (
    <div data-testid="simple-features" className="@container/page flex h-full flex-col">
      <PageHeader
        title={t('common:nav.simpleCatalog')}
        note={count === 0 ? undefined : t('pages:simple.catalog.inGame', { count })}
        actions={count > 0 && <NextButton shown={shown} />}
      />
      <main className="min-h-0 flex-1 overflow-y-auto">
        <BoxedPage>
          {list?.kind === 'failure' && (
            <div className="flex max-w-160 flex-col gap-3">
              <UnreadFeatures failure={list.error} onRetry={readList} />
            </div>
          )}
          {features !== undefined && <FeatureGroups features={features} />}
        </BoxedPage>
      </main>
    </div>
  )
}

/** Other roles stand under "More". */
const ROLES = ['core', 'economy', 'more'] as const

type Role = (typeof ROLES)[number]

const roleOf = ({ role }: Feature): Role => ROLES.find((known) => known === role) ?? 'more'

function FeatureGroups({ features }: { readonly features: FeatureIndex }) {
  const t = useTranslate()
  const language = useLanguage()
  const nameOf = (id: PackageId) => textIn(features.get(id)?.label, language) ?? id
  const actions = useFeatures(features, nameOf)
  const byRole = Map.groupBy(features.values(), roleOf)
  const groups = useRef<HTMLDivElement>(null)
  const updateAll = useOnceGone(() => takeFreeFocus(groups.current))
  return (
    <div ref={groups} tabIndex={-1} className="flex flex-col gap-6 outline-none">
      {actions.updatable.length > 1 && (
        <Button
          ref={updateAll}
          held={actions.busy !== null}
          onClick={() => actions.update(actions.updatable)}
          className="self-start"
          testId="update-all-features"
        >
          {t('pages:simple.catalog.updateAll')}
        </Button>
      )}
      {ROLES.flatMap((role) => {
        const ofRole = byRole.get(role)
        const title = t(`pages:simple.catalog.role.${role}`)
        return ofRole === undefined
          ? []
          : [
              <section key={role} aria-label={title} className="flex flex-col gap-2">
                <h2 className="font-semibold">{title}</h2>
                <BoxedList label={title} testId={`simple-catalog-role-${role}`}>
                  {ofRole.map((feature) => (
                    <FeatureLine
                      key={feature.id}
                      feature={feature}
                      features={features}
                      nameOf={nameOf}
                      actions={actions}
                    />
                  ))}
                </BoxedList>
              </section>,
            ]
      })}
    </div>
  )
}

type FeatureLineProps = {
  readonly feature: Feature
  readonly features: FeatureIndex
  readonly nameOf: (featureId: PackageId) => string
  readonly actions: ReturnType<typeof useFeatures>
}

function FeatureLine({ feature, features, nameOf, actions }: FeatureLineProps) {
  const t = useTranslate()
  const language = useLanguage()
  const { project } = useProjectPage()
  const { id } = feature
  const along = FeatureCatalog.resolveDependencyClosure(features, id).filter((other) => !project.packages.has(other))
  const isAdded = project.packages.has(id)
  const bringsAlong =
    isAdded || along.length === 0
      ? ''
      : t('dialogs:addPackage.feature.bringsAlong', { names: NameList.format(t, along.map(nameOf)) })
  return (
    <BoxedLine
      testId={`simple-feature-${id}`}
      name={<span className="truncate font-medium">{nameOf(id)}</span>}
      description={
        <>
          {textIn(feature.description, language)}
          {bringsAlong !== '' && <span className="block text-sm">{bringsAlong}</span>}
        </>
      }
      end={<FeatureEnd feature={feature} features={features} isAdded={isAdded} actions={actions} />}
    />
  )
}

type FeatureEndProps = Omit<FeatureLineProps, 'nameOf'> & { readonly isAdded: boolean }

function FeatureEnd({
  feature: { id },
  features,
  isAdded,
  actions: { busy, updatable, add, update },
}: FeatureEndProps) {
  const t = useTranslate()
  const mark = useRef<HTMLSpanElement>(null)
  // The buttons of what comes along go as well.
  const isPressed = useRef(false)
  const button = useOnceGone(() => isPressed.current && takeFreeFocus(mark.current))
  const press = (then: () => void) => () => {
    isPressed.current = true
    then()
  }
  if (isAdded && updatable.includes(id)) {
    return (
      <Button ref={button} held={busy !== null} onClick={press(() => update([id]))} testId={`update-feature-${id}`}>
        {t('pages:simple.catalog.update')}
      </Button>
    )
  }
  if (isAdded) {
    return (
      <span ref={mark} tabIndex={-1} className="flex items-center gap-1.5 text-muted">
        <Check aria-hidden="true" className="size-4 text-success" />
        {t('dialogs:addPackage.feature.added')}
      </span>
    )
  }
  const version = FeatureCatalog.varnShortfall(features, id, APP_VERSION)
  if (version !== undefined) {
    return <span className="text-muted text-sm">{t('dialogs:addPackage.feature.requiresVarn', { version })}</span>
  }
  return (
    <Button ref={button} held={busy !== null} onClick={press(() => add(id))} testId={`add-feature-${id}`}>
      <Plus aria-hidden="true" />
      {busy === id ? t('common:button.adding') : t('common:button.add')}
    </Button>
  )
}
