import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { loadCatalogFromDirectory } from '#host/catalog-files/load-catalog.ts'
import { root } from '../build/setup.mjs'
import type { Bench } from './ratio.ts'

const folder = join(root, 'catalog')
const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter((path) => path.endsWith('.json') && path !== 'catalog-manifest.json')
  .map((path) => join(folder, path))

export const catalogLoad: Bench = {
  name: 'the whole catalog loaded and assembled',
  floorName: 'its files read and parsed as JSON',
  bar: 4,
  rounds: 80,
  floor() {
    for (const file of files) JSON.parse(readFileSync(file, 'utf8'))
  },
  measured() {
    loadCatalogFromDirectory(folder)
  },
}
