import { ENGLISH_TEXTS } from '#core/messages/english-texts.ts'
import findings from '#core/messages/locales/en/findings.json' with { type: 'json' }
import { createTranslations, textsOf } from '#core/messages/translations.ts'
import type { Translate } from '#core/messages/translator.ts'

const { validation } = ENGLISH_TEXTS

/** Where the window names its controls, commands name what stands in the files of the project. */
const REMEDIES_IN_FILES: Partial<typeof validation.remedy> = {
  addAtTop: 'In the file "resource.json" of the resource, remove "parent".',
  addBelow: 'Change the parent to one of these: {{parents}}.',
  addReference:
    'Add a reference to "{{parent}}", or give the resource the "rowSelection" of the kind "allRows" if that is what ' +
    'you want.',
  addPackageOrDeleteDependency:
    'Add the package "{{package}}", or delete the dependency. If it is an npm package, write the dependency as ' +
    '"npm:<package>@<range>".',
  bindNeededToAssets:
    'For those that it needs, set "bindingHint" of the property to "assetDelivery" in the file of the type.',
  bindToAssets: 'In the file of the type, set "bindingHint" of the property to "assetDelivery".',
  chooseAssets:
    'In the file of the type, set "bindingHint" of the property to "assetDelivery". The value is sent all the same.',
  chooseAssetsFor: 'In the file of the type, set "bindingHint" of "{{property}}" to "assetDelivery".',
  chooseAssetsForNeeded:
    'For values that the game needs, set "bindingHint" to "assetDelivery" in the file of the type.',
  chooseKeyAnew: 'In the file of the type, name properties that exist in "compositeKey", or make it null.',
  chooseRequirement: 'Change the condition, or give back the old name.',
  correctProperty: 'Correct the property in the file of its type.',
  deleteChanges: 'Delete the files of these changes in the folder "instances/overlay" of the package.',
  enterText: 'Enter the text for "{{language}}", or remove it.',
  enterText_several: 'Enter them, or remove them.',
  fillFromProperty:
    'In the file "resource.json" of the resource, bind the field to the property "{{property}}" of its rows. Give it a ' +
    'fixed value only if all rows share it.',
  fillFromProperty_name:
    'In the file "resource.json" of the resource, bind the field to the property "{{property}}" of its rows.',
  fillFromRows:
    'In the file "resource.json" of the resource, bind the field to a property of its rows. Give it a fixed value only ' +
    'if all rows share it.',
  fillFromRows_name: 'In the file "resource.json" of the resource, bind the field to a property of its rows.',
  giveBackType: 'Change the condition, or give "{{name}}" its former type.',
  makeIdWithReference:
    'In the file of the type, name the properties of the ID in "compositeKey", the reference to "{{parent}}" among them.',
  recomputeIds:
    'In the files of the rows, change each ID to the one that its key gives, also where other rows refer to it, or remove ' +
    'the key from the file of the type.',
  referToOneParent:
    'Give the property a single reference, or give the resource the "rowSelection" of the kind "allRows" if that is ' +
    'what you want.',
  requireFromAssets: 'In the file of the type, set its "bindingHint" to "assetDelivery", and make it required.',
  removeOldValues: 'Correct the names in the files of the rows, or remove the old values.',
  removeOldValuesInTable: 'Correct the names in the files of the rows, or remove the old values.',
  turnOffKey:
    'In the file of the type, make "compositeKey" null, and set "bindingHint" to "assetDelivery" for each property of ' +
    'the key that the game needs.',
  useIdOrDeleteRow: 'Change the ID to "{{id}}", delete the row, or make "singleEntry" false in the file of the type.',
  renameOneInType: 'Rename one of the two in the file of the type.',
}

const REMEDIES_IN_SCRIPT: typeof REMEDIES_IN_FILES = {
  recomputeIds:
    'In the script, change each ID to the one that its key gives, or remove the key from the definition of the type.',
  turnOffKey:
    'In the script, remove the key from the definition of the type, and bind each of its properties that the game needs ' +
    'to assets.',
}

const withRemedies = (remedies: typeof REMEDIES_IN_FILES): Translate =>
  textsOf(
    createTranslations('en', {
      ...ENGLISH_TEXTS,
      validation: { ...validation, remedy: { ...validation.remedy, ...remedies } },
      findings,
    }).t,
  )

/** The command line's translator with the words of findings, which most commands do not load. */
export const translateFindings = withRemedies(REMEDIES_IN_FILES)

/** The same for findings in a package that a script has built. */
export const scriptFindingsTranslator = (): Translate => withRemedies({ ...REMEDIES_IN_FILES, ...REMEDIES_IN_SCRIPT })
