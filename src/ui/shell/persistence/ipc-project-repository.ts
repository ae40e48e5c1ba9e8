import type { ProjectRepository } from '#core/editing/packages/project-commands.ts'
import type { Project } from '#core/model/project/project.ts'
import { ProjectSnapshotCodec, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { readLoadReply } from './load-reply.ts'
import { readSaveReply } from './save-reply.ts'

/** Projects as the host keeps them, each known by the right to its folder. `presentProject` gives what is open of one. */
export const createIpcProjectRepository = (
  presentProject: (projectCapabilityId: string) => Project | undefined = () => undefined,
): ProjectRepository<PlainDisplayError> => ({
  async load(projectCapabilityId) {
    try {
      const reply = await requireHostBridge().loadProject({ projectCapabilityId })
      return await readLoadReply(projectCapabilityId, reply, presentProject(projectCapabilityId))
    } catch (thrown) {
      return DiagnosticResult.failure(hostFailure(thrown, 'project'))
    }
  },

  async save(projectCapabilityId, project, lockEntries) {
    try {
      const reply = await requireHostBridge().saveProject({
        projectDto: toProjectSnapshotDto(project),
        projectCapabilityId,
        lockEntries: ProjectSnapshotCodec.toHostLockEntries(lockEntries),
      })
      return readSaveReply(reply)
    } catch (thrown) {
      return DiagnosticResult.failure(hostFailure(thrown, 'project'))
    }
  },
})
