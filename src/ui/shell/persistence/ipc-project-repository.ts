import type { LoadedProject, ProjectRepository } from '#core/editing/packages/project-commands.ts'
import { ProjectSnapshotCodec, toProjectSnapshotDto } from '#core/model/project/project-snapshot-codec.ts'
import { DiagnosticResult } from '#core/values/errors/diagnostic-result.ts'
import type { PlainDisplayError } from '#core/values/errors/display-error.ts'
import { requireHostBridge } from '#ui/shell/bridge.ts'
import { hostFailure } from '#ui/shell/host-reply.ts'
import { readLoadReply } from './load-reply.ts'
import { readSaveReply } from './save-reply.ts'

/** An open project, with the pins that the next save writes. */
export type PresentProject = Pick<LoadedProject, 'project' | 'lockEntries'>

/**
 * Projects as the host keeps them, each known by the right to its folder. What is open already, which `presentOf` gives,
 * is read again without a question to the user or a request to the network.
 */
export const createIpcProjectRepository = (
  presentOf: (projectCapabilityId: string) => PresentProject | undefined = () => undefined,
): ProjectRepository<PlainDisplayError> => ({
  async load(projectCapabilityId) {
    try {
      const present = presentOf(projectCapabilityId)
      const reread = present && { lockEntries: ProjectSnapshotCodec.toHostLockEntries(present.lockEntries) }
      const reply = await requireHostBridge().loadProject({ projectCapabilityId, ...(reread && { reread }) })
      return await readLoadReply(projectCapabilityId, reply, presentOf(projectCapabilityId)?.project)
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
