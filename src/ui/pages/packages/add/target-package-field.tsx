/*
 * Shows the part of an addition form that settles which own package gets the dependency. The
 * number of own packages decides what appears: a name field for none, nothing for one, a choice
 * for several. Both fields write to the same form values, from which targetOf later tells a new
 * package from a present one.
 */
import type { DialogForm } from '#ui/kit/dialogs/use-dialog-form.ts'
import {
  FormControl,
  FormDescription,
  FormField,
  FormItem,
  FormLabel,
  FormMessage,
} from '#ui/kit/fields/form-field.tsx'
import { Input } from '#ui/kit/fields/input.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/fields/select.tsx'
import { useTranslate } from '#ui/kit/use-translate.ts'
import type { OwnPackage, TargetValues } from './target-package.ts'

type TargetPackageFieldProps = {
  readonly form: DialogForm<TargetValues>
  readonly ownPackages: readonly OwnPackage[]
}

/** Nobody is asked where there is only one answer. */
export function TargetPackageField({ form, ownPackages }: TargetPackageFieldProps) {
  const t = useTranslate()
  // The form must have started from firstTargetValues, which sets the id of this one package;
  // nothing here would fill it in.
  if (ownPackages.length === 1) return null
  // With no own package the id stays empty, which targetOf takes as the sign for a new package
  // with the typed name. targetShape checks the name in this case alone, hence the message below
  // the field.
  if (ownPackages.length === 0) {
    return (
      <FormField form={form} name="newPackageName">
        <FormItem>
          <FormLabel>{t('dialogs:addPackage.ownPackage')}</FormLabel>
          <FormControl>
            <Input
              value={form.values.newPackageName}
              onChange={(event) => form.setValue('newPackageName', event.target.value)}
              disabled={form.submitting}
              autoComplete="off"
              testId="new-target-package"
            />
          </FormControl>
          <FormDescription>{t('dialogs:addPackage.ownPackageHint')}</FormDescription>
          <FormMessage />
        </FormItem>
      </FormField>
    )
  }
  // Names are shown, but the id is what the form stores, so two packages of the same name stay
  // apart. The order is the one given, with the likeliest target expected at the front.
  return (
    <FormField form={form} name="targetPackageId">
      <FormItem>
        <FormLabel>{t('dialogs:addPackage.target')}</FormLabel>
        <Select
          value={form.values.targetPackageId}
          onValueChange={(id) => form.setValue('targetPackageId', id)}
          disabled={form.submitting}
        >
          <FormControl>
            <SelectTrigger testId="target-package">
              <SelectValue />
            </SelectTrigger>
          </FormControl>
          <SelectContent>
            {ownPackages.map(({ id, name }) => (
              <SelectItem key={id} value={id}>
                {name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <FormDescription>{t('dialogs:addPackage.targetHint')}</FormDescription>
      </FormItem>
    </FormField>
  )
}
