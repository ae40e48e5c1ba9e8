/*
 * Offers the features of the catalog in a dialog and has the chosen one added for a package of the
 * user's. FeaturesDialog decides by the state of the list: a list that was read leads to the form,
 * one that failed to an explanation with a retry. The form leaves target, progress and submit to
 * AdditionDialog and supplies only the radio choices. Each choice works out from the catalog what
 * comes along and whether this version of the application suffices.
 */
import { z } from 'zod'
import {
  type Feature,
  FeatureCatalog,
  type FeatureCatalogFailure,
  type FeatureIndex,
  type TextsByLanguage,
} from '#core/editing/packages/feature-catalog.ts'
import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import { NameList } from '#core/messages/name-list.ts'
import { APP_VERSION } from '#core/values/app-identity.ts'
import { PackageId } from '#core/values/names/identifiers.ts'
import { Button } from '#ui/kit/button.tsx'
import { Dialog, DialogContent } from '#ui/kit/dialogs/dialog.tsx'
import { FormField, FormItem, FormMessage } from '#ui/kit/fields/form-field.tsx'
import { StatusAlert } from '#ui/kit/status/status-alert.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { copyToClipboard } from '#ui/shell/notices/copy-to-clipboard.ts'
import { AdditionDialog, type AdditionDialogProps } from './addition-dialog.tsx'
import type { TargetPackage } from './target-package.ts'
import type { FeatureList } from './use-feature-list.ts'

/**
 * What the add function receives: the feature's id from the form, joined with the target that
 * AdditionDialog has worked out.
 */
type WantedFeature = { readonly featureId: PackageId; readonly target: TargetPackage }

type FeaturesDialogProps = AdditionDialogProps<WantedFeature> & {
  /**
   * May be null, when there is neither a list nor a failure to show.
   */
  readonly features: FeatureList
  readonly onRetry: () => void
  /** For the package that is chosen; others can still get it. */
  readonly isAdded: (featureId: PackageId, targetPackageId: string) => boolean
}

export function FeaturesDialog({ features, onRetry, ...props }: FeaturesDialogProps) {
  const t = useTranslate()
  // With null the dialog below still opens, but shows its title alone.
  if (features?.kind === 'success') return <FeatureForm {...props} features={features.value} />
  return (
    <Dialog open={props.open} onOpenChange={props.onOpenChange}>
      <DialogContent title={t('dialogs:addPackage.feature.title')} testId="features-failed">
        {features !== null && <UnreadFeatures failure={features.error} onRetry={onRetry} />}
      </DialogContent>
    </Dialog>
  )
}

/** The list ships with the application: its reader can only install that again, and hand on the details. */
export function UnreadFeatures({ failure, onRetry }: { failure: FeatureCatalogFailure; onRetry: () => void }) {
  const t = useTranslate()
  const title = t('pages:simple.catalog.loadFailed')
  // The failure doubles as the parameters of the text, so its fields can be filled into the reason
  // for its kind.
  const reason = t(`pages:simple.catalog.loadFailedReason.${failure.kind}`, failure)
  // Only a failed request shows its reason at once. For other kinds the reader sees the general
  // text, and the reason is still part of what the copy button takes along.
  const description = failure.kind === 'requestFailed' ? reason : t('dialogs:addPackage.feature.notInstalled')
  return (
    <>
      <StatusAlert severity="error" title={title} description={description} />
      <div className="flex flex-wrap gap-2">
        <Button size="small" onClick={onRetry} testId="features-retry">
          {t('common:button.tryAgain')}
        </Button>
        <Button size="small" variant="quiet" onClick={() => copyToClipboard(`${title}\n${reason}`)}>
          {t('pages:welcome.openFailure.copy')}
        </Button>
      </div>
    </>
  )
}

/**
 * The list has been read by now, so the form gets the index itself and needs neither the failure
 * nor the retry.
 */
type FeatureFormProps = Omit<FeaturesDialogProps, 'features' | 'onRetry'> & { readonly features: FeatureIndex }

/**
 * Asks isAdded again on each render with the target currently in the form. A feature that game
 * already has is therefore closed while game is chosen and opens when the user switches to a
 * package without it.
 */
function FeatureForm({ features, isAdded, ...props }: FeatureFormProps) {
  const t = useTranslate()
  const title = t('dialogs:addPackage.feature.title')
  return (
    <AdditionDialog
      {...props}
      title={title}
      description={t('dialogs:addPackage.feature.description')}
      testId="features"
      schema={z.object({ featureId: z.string().min(1, t('dialogs:addPackage.feature.missing')) })}
      defaultValues={{ featureId: '' }}
      wantedFor={({ featureId }, target) => ({ featureId: PackageId.trusted(featureId), target })}
      fields={(form) => (
        <FormField form={form} name="featureId">
          <FormItem>
            <div role="radiogroup" aria-label={title} className="flex flex-col gap-1">
              {Array.from(features.values(), (feature) => (
                <FeatureChoice
                  key={feature.id}
                  feature={feature}
                  features={features}
                  isAdded={isAdded(feature.id, form.values.targetPackageId)}
                  isChosen={form.values.featureId === feature.id}
                  isLocked={form.submitting}
                  onChoose={() => form.setValue('featureId', feature.id)}
                />
              ))}
            </div>
            <FormMessage />
          </FormItem>
        </FormField>
      )}
    />
  )
}

type FeatureChoiceProps = {
  feature: Feature
  features: FeatureIndex
  isAdded: boolean
  isChosen: boolean
  isLocked: boolean
  onChoose: () => void
}

/**
 * One radio button with its texts. The label element wraps the input, so a click anywhere on the
 * card chooses the feature unless the input is disabled.
 */
function FeatureChoice({ feature, features, isAdded, isChosen, isLocked, onChoose }: FeatureChoiceProps) {
  const t = useTranslate()
  const language = useLanguage()
  const { id, label, description } = feature
  // Falls back to the id when the index has no such feature or the feature has no label, so the
  // list of names has no gaps.
  const labelOf = (featureId: PackageId) => textIn(features.get(featureId)?.label, language) ?? featureId
  const along = FeatureCatalog.resolveDependencyClosure(features, id).map(labelOf)
  // Undefined means that the running version is enough; otherwise this is the version the feature
  // asks for, shown as a warning.
  const requiredVersion = FeatureCatalog.varnShortfall(features, id, APP_VERSION)
  // Already added or needing a newer version closes the choice for its own sake. The lock during a
  // submit is kept apart, since it closes every choice and ends with the submit.
  const isOffered = !isAdded && requiredVersion === undefined
  return (
    <label
      data-testid={`feature-${id}`}
      className="flex items-start gap-2 rounded-md border border-border px-3 py-2 has-checked:border-accent has-checked:bg-selected has-enabled:hover:bg-hover"
    >
      <input
        type="radio"
        name="feature"
        value={id}
        checked={isChosen}
        disabled={!isOffered || isLocked}
        onChange={onChoose}
        className="mt-1 accent-accent"
      />
      <span className="min-w-0 flex-1">
        <span className="block font-medium">{textIn(label, language) ?? id}</span>
        <span className="block text-muted">{textIn(description, language)}</span>
        {along.length > 0 && (
          <span className="block text-muted text-sm">
            {t('dialogs:addPackage.feature.bringsAlong', { names: NameList.format(t, along) })}
          </span>
        )}
        {requiredVersion !== undefined && (
          <span className="block text-sm text-warning">
            {t('dialogs:addPackage.feature.requiresVarn', { version: requiredVersion })}
          </span>
        )}
      </span>
      {isAdded && <span className="shrink-0 text-muted text-sm">{t('dialogs:addPackage.feature.added')}</span>}
    </label>
  )
}

/** In the language, or in another one rather than not at all. */
export function textIn(texts: TextsByLanguage = {}, language: string): string | undefined {
  // Wraps each text as an entry with a label, the shape the lookup takes: { en: 'Shop' } becomes {
  // en: { label: 'Shop' } }. Missing texts count as an empty record.
  const fields = Object.fromEntries(Object.entries(texts).map(([locale, label]) => [locale, { label }]))
  // Undefined when no entry is found. The callers rely on that: a label then gives way to the id,
  // and a description is left blank.
  return computeLocalizedDisplayEntry(fields, language)?.label
}
