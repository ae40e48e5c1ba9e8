/*
 * Parses the models.json of each folder in catalog, found relative to the working directory, and
 * stops at the first folder that fails.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { modelFileSchema } from './model-file-schema.ts'

test('x', () => {
  for (const s of readdirSync('catalog', { withFileTypes: true })) {
    if (!s.isDirectory()) continue
    const r = modelFileSchema.safeParse(JSON.parse(readFileSync(`catalog/${s.name}/models.json`, 'utf8')))
    // Printed first, as the expectation below would only show false.
    if (!r.success) console.log(s.name, JSON.stringify(r.error.issues.slice(0, 5)), r.error.issues.length)
    expect(r.success).toBe(true)
  }
})
