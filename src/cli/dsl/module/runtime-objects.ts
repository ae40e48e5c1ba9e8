import { createDefinePackage } from '#cli/dsl/build/define-package.ts'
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

/** Declared for the type checker alone. */
type TypeOnly = 'holds'

/** What scripts import from "kvx-varn-dsl", made anew for each evaluation: a package is checked against the catalog. */
export const createRuntimeObjects = (catalog: Catalog) =>
  ({
    Bind,
    Prop,
    Source,
    UiItem,
    UiSource,
    defineActionTransform,
    defineDomainType,
    defineInlineSchema,
    defineMasterData,
    defineOverlay,
    definePackage: asWritten<typeof Dsl.definePackage>(createDefinePackage(catalog)),
    defineUiComponent,
    defineUserData,
    dependency: asWritten<typeof Dsl.dependency>(dependency),
    overlayRow,
    row,
    transformCall,
    transformProgram,
  }) satisfies Omit<typeof Dsl, TypeOnly>
