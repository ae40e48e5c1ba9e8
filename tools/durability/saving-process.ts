import { once } from 'node:events'
import { saveProjectFolder } from '#host/project-store/save/save-project-folder.ts'
import { withPriceEverywhere } from './priced-project.ts'

// Saves a project again and again, with another price in every row each time, until somebody kills it.

const [projectDir = '', snapshotFile = ''] = process.argv.slice(2)
const states = [withPriceEverywhere(snapshotFile, 1), withPriceEverywhere(snapshotFile, 2)]

process.on('disconnect', () => process.exit())
process.send?.('ready')
await once(process, 'message')
for (;;) {
  for (const project of states) {
    const saved = await saveProjectFolder({ project, projectDir, lockEntries: [], assertAuthorized() {} })
    // Somebody may be loading just now.
    if (saved.kind === 'failure' && saved.error.error.kind !== 'lock_held') {
      process.send?.({ failed: saved.error.error.message })
    }
  }
}
