/*
 * Lets a button choose a subject and shows what useScheduledComputation reports for it. compute
 * puts the length into a map and peek reads it from there, so a finished "good" shows 4. Boundary
 * prints the message of an error that reaches it during a render.
 */
import { Component, type ReactNode, useState } from 'react'
import { useScheduledComputation } from '#ui/shell/compute-queue/use-scheduled-computation.ts'

type Subject = { readonly name: string }

/**
 * Kept outside the component because the map finds a length by the object itself, not by its name.
 */
const SUBJECTS: Readonly<Record<string, Subject>> = { good: { name: 'good' }, spoilt: { name: 'spoilt' } }
const lengths = new WeakMap<Subject, number>()
const peek = (subject: Subject) => lengths.get(subject)
/**
 * Counts for all subjects together, and failed runs too, as it goes up before the throw.
 */
let runs = 0

function compute(subject: Subject): void {
  runs += 1
  if (subject.name === 'spoilt') throw new Error('This name has no length')
  lengths.set(subject, subject.name.length)
}

/** No picture: shows what a component sees of the compute queue. */
export function Computations() {
  const [name, setName] = useState('')
  return (
    <>
      {['good', 'spoilt', ''].map((next) => (
        <button key={next} type="button" data-testid={`choose-${next}`} onClick={() => setName(next)}>
          {next}
        </button>
      ))}
      <Boundary key={name}>
        <Length subject={SUBJECTS[name]} />
      </Boundary>
    </>
  )
}

function Length({ subject }: { subject: Subject | undefined }) {
  const computation = useScheduledComputation(subject, compute, { peek, quietPeriodMs: 20 })
  const shown = computation?.status === 'done' ? computation.value : (computation?.status ?? 'none')
  return <output data-testid="computation">{`${shown} after ${runs}`}</output>
}

/**
 * Gets the chosen name as its key, so another choice starts it afresh without the old message.
 */
class Boundary extends Component<{ children: ReactNode }, { readonly message?: string }> {
  override state: { readonly message?: string } = {}
  static getDerivedStateFromError = ({ message }: Error) => ({ message })
  override render() {
    return this.state.message === undefined ? (
      this.props.children
    ) : (
      <output data-testid="computation">{this.state.message}</output>
    )
  }
}
