import { expect, test } from 'vitest'
import { buildProjectDeployTemplates } from '#core/deploy/template/preparation/export-entries.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { realCatalog } from '#fixtures/real-catalog.ts'
import { partitionExportFeedback } from './export-feedback.ts'
import type { TemplateWriteResult } from './use-template-export.ts'

const namespace = (bindings: Readonly<Record<string, string>>) => ({
  masterData: { Guilds: { model: 'guild/Namespace', bindings } },
})

/** Two packages share a file name, and one namespace lacks its name. */
const entries = buildProjectDeployTemplates(
  buildProject({
    'my.core': namespace({ name: 'static a' }),
    'my-Core': namespace({ name: 'static b' }),
    lost: namespace({ name: 'static c' }),
    kept: namespace({ name: 'static d' }),
    nameless: namespace({}),
    empty: {},
  }),
  realCatalog,
)

const partial: TemplateWriteResult = {
  kind: 'partialSuccess',
  targetDir: '/templates',
  writtenFiles: ['kept.yaml'],
  failedFiles: [{ fileName: 'lost.yaml', reason: 'diskFull' }],
}

test.each<[TemplateWriteResult, readonly string[]]>([
  [partial, ['kept']],
  [{ kind: 'nothingToWrite' }, []],
])('each package stands where the export has left it: %j', (write, written) => {
  const { refused, empty, written: found } = partitionExportFeedback(entries, write)
  const ids = [refused, empty, found].map((each) => each.map(({ packageId }) => packageId))
  expect(ids).toEqual([['my.core', 'my-Core', 'nameless'], ['empty'], written])
})
