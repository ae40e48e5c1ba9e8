/*
 * Loads a project and writes the surface of each package as one JSON file into an output
 * directory, which defaults to a place derived from the project directory. Stray arguments, load
 * options and the output path are checked in that order, and the first failure ends the command
 * before the project is loaded. Each surface is then compared with the file on disk, so the
 * outcome lists only files that were written.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { defaultSurfacesOf, readDslPath } from '#cli/dsl/dsl-paths.ts'
import { surfacesOf } from '#cli/dsl/surfaces/package-surface.ts'
import { type CliOutcome, cliDiagnostics } from '#cli/frame/cli-result.ts'
import { loadProjectForCommand } from '#cli/frame/project/load-project.ts'
import { projectLabel } from '#cli/frame/project/project-dir.ts'
import { type ProjectCommandInput, readProjectLoadRequest } from '#cli/frame/project/project-options.ts'
import { unexpectedArgument } from '#cli/frame/unexpected-argument.ts'
import { writeFileAtomically } from '#cli/frame/write-file-atomically.ts'
import { packageFileStem } from '#core/model/persistence/persistence-naming.ts'
import { Result } from '#core/values/result.ts'

/** Writes names and ids of each package, for scripts that build on it. A file that would not change stays as it is. */
export async function dslSurfacesCommand({
  parsed,
  allowedExternalRoots,
  host,
  signal,
}: ProjectCommandInput): Promise<CliOutcome> {
  const unexpected = unexpectedArgument(parsed, 'dir', 'out')
  if (unexpected !== undefined) return Result.failure(unexpected)
  const request = readProjectLoadRequest(parsed, allowedExternalRoots, host)
  if (request.kind === 'failure') return request
  const { projectDir } = request.value
  const out = await readDslPath(parsed, 'out', defaultSurfacesOf(projectDir), projectDir)
  if (out.kind === 'failure') return out
  const loaded = await loadProjectForCommand(request.value, { host, signal })
  if (loaded.kind === 'failure') return loaded

  const written: string[] = []
  for (const [packageId, surface] of surfacesOf(loaded.value.data.project, loaded.value.catalog)) {
    const path = join(out.value, `${packageFileStem(packageId)}.json`)
    const text = `${JSON.stringify(surface, null, 2)}\n`
    // A file that cannot be read, such as one that does not exist yet, gives undefined here, which
    // equals no text, so it is written like a changed one.
    if ((await readFile(path, 'utf8').catch(() => undefined)) === text) continue
    const saved = await writeFileAtomically(path, text, 'the surface')
    // Files saved earlier in the loop stay on disk when a later one fails.
    if (saved.kind === 'failure') return saved
    written.push(projectLabel(path))
  }
  return Result.success({
    data: { files: written },
    lines: written.length === 0 ? [`${projectLabel(out.value)}: nothing to change`] : written,
    diagnostics: cliDiagnostics(loaded.value.diagnostics),
  })
}
