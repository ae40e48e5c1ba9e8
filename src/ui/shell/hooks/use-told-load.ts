import { placedLine } from '#core/messages/findings/finding-text.ts'
import { withWordedMissingPackages } from '#core/messages/packages/missing-packages.ts'
import type { Diagnostic } from '#core/values/errors/diagnostic-result.ts'
import { useFindingNames } from './use-finding-wording.ts'
import { useProjectPage } from './use-project-page.ts'

/** What the load of the shown project has reported. That a package lacks another one is said as on its page. */
export function useToldLoad(load: readonly Diagnostic[]): readonly Diagnostic[] {
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  return names === undefined
    ? load
    : withWordedMissingPackages(load, project, (fault) => placedLine(fault, names, 'project'))
}
