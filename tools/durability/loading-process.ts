import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { smallCatalog } from '#fixtures/small-catalog.ts'
import { loadProjectFolder } from '#host/project-store/load/load-project-folder.ts'
import { pricedRowsOf } from './priced-project.ts'

// Opens a project again and again while others save it, and tells of everything that must not happen.

const [projectDir = ''] = process.argv.slice(2)
const EXPECTED = ['lock_unavailable', 'interrupted_save']

process.send?.('ready')
// Each message lets it begin, or end after what it is doing.
for (;;) {
  await once(process, 'message')
  const pause = once(process, 'message').then(() => 'paused')
  while ((await Promise.race([pause, setTimeout(20)])) !== 'paused') await load()
  process.send?.('paused')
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
