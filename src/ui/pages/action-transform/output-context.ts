import { createContext } from 'react'
import type { OutputParameterMapping } from '#core/model/action-transforms/output-mapping.ts'
import type { StaticObject } from '#core/values/json/static-value.ts'
import { UnverifiedKvxActionName } from '#core/values/names/catalog-names.ts'

/** What the fields of one output share. */
export type OutputEditing = {
  /** As findings name the output. */
  readonly scope: string
  readonly actionName: UnverifiedKvxActionName
  readonly mappings: readonly OutputParameterMapping[]
  /** What the resource of the output gives to its fields. */
  readonly keyValues: StaticObject
  readonly change: (
    mappingsOf: (present: readonly OutputParameterMapping[]) => readonly OutputParameterMapping[],
  ) => void
}

export const OutputContext = createContext<OutputEditing>({
  scope: '',
  actionName: UnverifiedKvxActionName(''),
  mappings: [],
  keyValues: {},
  change: () => {},
})
