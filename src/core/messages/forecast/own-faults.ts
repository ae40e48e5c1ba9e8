import { formatDeployStackNameRefusal } from '#core/messages/deploy/stack-names.ts'
import type { ErrorWording } from '#core/messages/errors/error-wording.ts'
import { placedText } from '#core/messages/findings/finding-places.ts'
import { textLine } from '#core/messages/findings/wording-table.ts'
import type { OwnFault } from '#core/project-report/project-faults.ts'
import { assertNever } from '#core/values/invariant.ts'

type Wording = Pick<ErrorWording, 'names' | 'errorLine' | 'diagnostic'>

/** What is wrong with a project as a whole, in both sentences. */
export function ownFaultLine(fault: OwnFault, { names, errorLine, diagnostic }: Wording): string {
  switch (fault.kind) {
    case 'gap':
      return diagnostic(fault.gap.diagnostic)
    case 'stackName': {
      const text = textLine(formatDeployStackNameRefusal(fault.refusal, names), names.t)
      return placedText(names.package(fault.refusal), text, names.t)
    }
    case 'run':
      return errorLine(fault.error)
    default:
      return assertNever(fault)
  }
}
