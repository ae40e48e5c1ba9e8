import { expect, test } from 'vitest'
import { brandText } from '#core/values/names/branded-text.ts'
import { KvxActionParameterName } from '#core/values/names/catalog-names.ts'
import { Result } from '#core/values/result.ts'
import type { BindEzTypeName, BindLoaderClassName, LoaderDefaultValue, LoaderSurface } from './bind-surface.ts'
import { deriveLoaderCtorLiteralSlots } from './loader-defaults.ts'

const name = KvxActionParameterName.trusted

const surface = (className: string, defaults: Record<string, LoaderDefaultValue>): LoaderSurface => ({
  className: brandText<BindLoaderClassName>(className),
  ctor: Object.keys(defaults).map(name),
  defaults: new Map(Object.entries(defaults).map(([key, value]) => [name(key), value])),
  ezType: brandText<BindEzTypeName>('Model.EzGuild'),
})

test('a parameter is a slot only when every loader defaults it', () => {
  const surfaces = [surface('One', { withProfile: false, orderBy: 'name' }), surface('List', { withProfile: false })]
  expect(deriveLoaderCtorLiteralSlots(surfaces, new Set())).toEqual(
    Result.success({
      slots: new Map([['withProfile', false]]),
      partial: new Map([['orderBy', { defaultedBy: ['One'], notDefaultedBy: ['List'] }]]),
    }),
  )
})

test('loaders that disagree on a default are refused unless the parameter is left out', () => {
  const surfaces = [surface('A', { orderBy: 'x' }), surface('B', { orderBy: 'x' }), surface('C', { orderBy: 'y' })]
  expect(deriveLoaderCtorLiteralSlots(surfaces, new Set())).toEqual(
    Result.failure({ parameterName: 'orderBy', loaderClasses: ['B', 'C'] }),
  )
  expect(deriveLoaderCtorLiteralSlots(surfaces, new Set([name('orderBy')]))).toMatchObject({ kind: 'success' })
})
