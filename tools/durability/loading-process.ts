import { setTimeout } from 'node:timers/promises'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { pricedRowsOf } from './priced-project.ts'

// Opens a project again and again while others save it, and tells of everything that must not happen.

const [projectDir = ''] = process.argv.slice(2)
const EXPECTED = ['lock_unavailable', 'interrupted_save']

let asked: unknown
process.on('message', (message) => {
  asked = message
})
process.on('disconnect', () => process.exit())

process.send?.('ready')
for (;;) {
  await setTimeout(20)
  if (asked === 'begin') await load()
  if (asked === 'pause') {
    asked = undefined
    process.send?.('paused')
  }
}

async function load(): Promise<void> {
  const loaded = await loadProjectFolder(projectDir, smallCatalog)
  if (loaded.kind === 'success') {
    if (pricedRowsOf(loaded.value.data.project) === undefined) process.send?.({ failed: 'Old and new rows are mixed' })
    return
  }
  const unexpected = loaded.error.error.errors.filter(({ kind }) => !EXPECTED.includes(kind))
  if (unexpected.length > 0) process.send?.({ failed: unexpected.map(({ message }) => message).join('; ') })
}
