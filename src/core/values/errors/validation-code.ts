/** Codes of typed validation errors. Every code has an entry in the message table of the validation errors. */
export type ValidationCode =
  | 'actionTransformStructure'
  | 'duplicate'
  | 'duplicatePropertyId'
  | 'duplicatePropertyName'
  | 'emptyPackageSourceField'
  | 'instanceWriteRefused'
  | 'invalidName'
  | 'invalidOutputFileName'
  | 'invalidPackageSourceField'
  | 'resourceStructure'
