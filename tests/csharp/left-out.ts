/** Which binders are left out, and what planners tell authors, of the projects that use most. `node left-out.ts` prints it. */

import { largeProject } from '#fixtures/large-project.ts'
import { PLAYER_DATA } from '#fixtures/player-data-project.ts'
import { buildProject } from '#fixtures/project-builder.ts'
import { projectFiles } from './project-files.ts'

const PROJECTS = {
  'player data': buildProject(PLAYER_DATA),
  'large project': largeProject({ packages: 40, types: 400, rows: 3000, resources: true }),
}
for (const [title, project] of Object.entries(PROJECTS)) {
  const { leftOut, entries } = projectFiles(project)
  console.log(`${title}: ${entries.length} binders, ${leftOut.size} left out`)
  const warnings = entries.flatMap(({ data }) =>
    data.warnings.map((warning) => `${data.typeName}: ${JSON.stringify(warning)}`),
  )
  const lines = [...leftOut, ...warnings]
  for (const line of lines.slice(0, 40)) console.log(line.slice(0, 300))
  const kinds = Object.entries(
    Object.groupBy(lines, (line) => line.replace(/^[^:]*: /, '').replace(/[\w$]*\d+[\w$]*/g, '#')),
  )
  if (lines.length > 40) for (const [kind, all] of kinds.slice(0, 30)) console.log(all?.length, kind.slice(0, 200))
}
