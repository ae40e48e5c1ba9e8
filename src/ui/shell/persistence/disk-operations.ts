const lastOperations = new Map<string, Promise<unknown>>()

/** Reading and writing of one project never overlap: each operation waits for the one before. */
export async function runProjectDiskOperation<Value>(
  projectId: string,
  operation: () => Promise<Value>,
): Promise<Value> {
  const running = (lastOperations.get(projectId) ?? Promise.resolve()).then(operation, operation)
  lastOperations.set(projectId, running)
  try {
    return await running
  } finally {
    if (lastOperations.get(projectId) === running) lastOperations.delete(projectId)
  }
}

/** Whether the project is being read or written, or is to be. */
export const isDiskOperationRunning = (projectId: string): boolean => lastOperations.has(projectId)

/** Whoever closes a project waits for this, or it would ask about changes that are being saved. */
export async function diskOperationsSettled(projectId: string): Promise<void> {
  for (let last = lastOperations.get(projectId); last !== undefined; last = lastOperations.get(projectId)) {
    await Promise.allSettled([last])
  }
}
