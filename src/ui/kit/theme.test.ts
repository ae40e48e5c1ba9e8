import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const theme = readFileSync(new URL('./theme.css', import.meta.url), 'utf8')

const colors = new Map(
  Array.from(
    theme.matchAll(/--color-([\w-]+): light-dark\((#\w{6}), (#\w{6})\)/g),
    ([, name = '', light = '', dark = '']) => [name, { light, dark }],
  ),
)

/** As the guidelines for accessible contents define it. */
function luminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => {
    const part = Number.parseInt(color.slice(start, start + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function contrast(one: string, other: string): number {
  const [low = 0, high = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b)
  return (high + 0.05) / (low + 0.05)
}

const TEXTS = ['foreground', 'muted', 'accent-hover', 'destructive', 'warning', 'info', 'success']
const GROUNDS = ['background', 'frame', 'surface', 'raised', 'hover', 'selected']

test.each(['light', 'dark'] as const)('texts can be read on every ground, also under the pointer: %s', (scheme) => {
  const colorOf = (name: string) => colors.get(name)?.[scheme] ?? ''
  const faint = TEXTS.flatMap((text) =>
    GROUNDS.filter((ground) => !(contrast(colorOf(text), colorOf(ground)) >= 4.5)).map(
      (ground) => `${text} on ${ground}`,
    ),
  )
  expect(faint).toEqual([])
})
