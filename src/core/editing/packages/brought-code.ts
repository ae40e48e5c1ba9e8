/*
 * Compares two states of a project and tells, for each remote package of the later one, which C#
 * files are new or have another text. Packages are matched by id and their templates by output
 * file name. Packages without such a file are left out of the result.
 */
import type { BroughtCode } from '#core/messages/packages/foreign-code.ts'
import type { CodeTemplate } from '#core/model/package-sources/code-template.ts'
import { PackageSource } from '#core/model/package-sources/package-source.ts'
import type { Package } from '#core/model/packages/package.ts'
import type { Project } from '#core/model/project/project.ts'

/** C# of packages from the internet that was not in the project, or said something else there. */
export const broughtCodeBetween = (before: Project, after: Project): readonly BroughtCode[] =>
  after.packages.toArray().flatMap((pkg) => {
    const files = PackageSource.isRemote(pkg.source) ? newTemplatesOf(pkg, before.getPackage(pkg.id)) : []
    return files.length === 0 ? [] : [{ packageName: pkg.name, files: files.map((file) => file.outputFileName) }]
  })

function newTemplatesOf({ codeTemplates }: Package, earlier: Package | undefined): readonly CodeTemplate[] {
  if (codeTemplates === earlier?.codeTemplates) return []
  // Without an earlier package the map is empty, so each `.cs` template counts. A template that is
  // gone since then is not told.
  const known = new Map(Array.from(earlier?.codeTemplates ?? [], (one) => [one.outputFileName, one.templateSource]))
  return Array.from(codeTemplates).filter(
    ({ outputFileName, templateSource }) =>
      outputFileName.endsWith('.cs') && known.get(outputFileName) !== templateSource,
  )
}
