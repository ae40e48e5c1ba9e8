import { createDefinePackage } from '#cli/dsl/records/define-package.ts'
import { dependency } from '#cli/dsl/references/dependency-surface.ts'
import type { Catalog } from '#core/catalog/catalog.ts'
import type * as Dsl from '#dsl/index.d.ts'
import { asWritten } from './as-written.ts'
import { Bind } from './binding-makers.ts'
import {
  defineActionTransform,
  defineDomainType,
  defineInlineSchema,
  defineMasterData,
  defineOverlay,
  defineUiComponent,
  defineUserData,
  overlayRow,
  row,
  transformCall,
  transformProgram,
} from './definitions.ts'
import { Prop } from './property-spec.ts'
import { Source } from './source-makers.ts'
import { UiItem, UiSource } from './ui-makers.ts'

/** All that scripts import. Their packages are checked against the catalog. */
export const createDslModule = (catalog: Catalog): typeof Dsl => ({
  Bind,
  defineActionTransform,
  defineDomainType,
  defineInlineSchema,
  defineMasterData,
  defineOverlay,
  definePackage: createDefinePackage(catalog),
  defineUiComponent,
  defineUserData,
  dependency: asWritten(dependency),
  overlayRow,
  Prop,
  row,
  Source,
  transformCall,
  transformProgram,
  UiItem,
  UiSource,
})
