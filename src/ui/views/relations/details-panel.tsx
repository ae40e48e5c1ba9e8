/*
 * Shows in words what is selected in the relations picture: a card, a line between two cards, or a
 * hint when there is neither. The panel chooses the view, and the views read names, texts and the
 * project from hooks, so that only the selection and the nodes are handed in. A card for a domain
 * type gets a further part with its description, its uses and its properties. Where names or a
 * resolved type are not available, the part that needs them renders nothing.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { typeDetailText, typeText } from '#core/editing/domain-type/views/property-type-text.ts'
import { subjectUrl } from '#core/messages/findings/finding-places.ts'
import { computeLocalizedDisplayEntry } from '#core/messages/localized-entry.ts'
import type { DomainPropertyType } from '#core/model/domain-types/properties/property-tree.ts'
import type { PackageStructure } from '#core/model/packages/package.ts'
import type { ProblemSubject } from '#core/model/references/problem-subject.ts'
import type { PackageId } from '#core/values/names/identifiers.ts'
import { PropertyType } from '#core/values/types/property-type.ts'
import { Button } from '#ui/kit/button.tsx'
import { useLanguage, useTranslate } from '#ui/kit/use-translate.ts'
import { usePackageDisplayNameLookup } from '#ui/shell/hooks/package-display-names.ts'
import { useFindingNames } from '#ui/shell/hooks/use-finding-wording.ts'
import { useProjectPage } from '#ui/shell/hooks/use-project-page.ts'
import { useModelNames } from '#ui/shell/hooks/use-thing-names.ts'
import { type RelationsCard, type RelationsEdge, type RelationsNode, textsOfLine } from './model/flow-graph.ts'
import { TypeUses } from './type-uses.tsx'

type RelationsDetailsPanelProps = {
  selectedNode: RelationsNode | undefined
  selectedEdge: RelationsEdge | undefined
  /**
   * Needed to find the two ends of a selected line, which holds no more than their ids.
   */
  nodes: readonly RelationsNode[]
  onShowPackage: (packageId: PackageId) => void
}

/** What is selected, or what one can do. */
export function RelationsDetailsPanel({
  selectedNode,
  selectedEdge,
  nodes,
  onShowPackage,
}: RelationsDetailsPanelProps) {
  const t = useTranslate()
  // A selected card wins over a selected line. A selected node of another kind has no details and
  // falls through to the line or the hint.
  if (selectedNode?.data.kind === 'card') return <CardDetails card={selectedNode.data} onShowPackage={onShowPackage} />
  if (selectedEdge !== undefined) return <LineDetails line={selectedEdge} nodes={nodes} />
  return (
    <>
      <p>{t('pages:relations.details.empty')}</p>
      <p className="pt-1 text-muted">{t('pages:relations.details.hint')}</p>
    </>
  )
}

function LineDetails({ line, nodes }: { line: RelationsEdge; nodes: readonly RelationsNode[] }) {
  const t = useTranslate()
  const names = useFindingNames(useProjectPage().project)
  // Gives the data of both ends in the order source, target; an id that is not among the nodes
  // gives undefined.
  const [source, target] = [line.source, line.target].map((end) => nodes.find(({ id }) => id === end)?.data)
  // Only a card has a subject, and `textsOfLine` needs that of the source to name its fields. The
  // texts it returns are free of duplicates, which is why each can serve as the key of its list
  // item.
  if (names === undefined || line.data === undefined || source?.kind !== 'card') return null
  return (
    <>
      <p className="text-muted">{t('pages:relations.details.connection')}</p>
      <h2 className="break-words font-semibold">{`${source.label} → ${target?.label}`}</h2>
      <ul className="pt-2">
        {textsOfLine(line.data, source.subject, { names, t }).map((text) => (
          <li key={text} className="break-words py-0.5">
            {text}
          </li>
        ))}
      </ul>
    </>
  )
}

function CardDetails({ card, onShowPackage }: { card: RelationsCard; onShowPackage: (packageId: PackageId) => void }) {
  const t = useTranslate()
  const packageName = usePackageDisplayNameLookup()
  const modelName = useModelNames()
  const { structure } = useProjectPage().project
  const { subject, label, location } = card
  // Without a page to lead to, the label below is plain text instead of a link.
  const url = subjectUrl(subject)
  // Undefined when the structure does not have the package. The button and the details of a type
  // are then left out, the counts stay empty, and the row for the package still has its id to fall
  // back on.
  const pkg = structure.get(subject.packageId)
  return (
    <>
      <p className="text-muted">{t(KIND_TEXTS[subject.kind])}</p>
      <h2 className="break-words font-semibold">
        {url === undefined ? (
          label
        ) : (
          <Link to={url} className="rounded-sm text-accent-hover hover:underline" data-testid="open-selected">
            {label}
          </Link>
        )}
      </h2>
      {subject.kind === 'package' && pkg !== undefined && (
        <Button
          size="small"
          className="mt-1.5"
          onClick={() => onShowPackage(subject.packageId)}
          testId="show-package-relations"
        >
          {t('pages:relations.details.showRelations')}
        </Button>
      )}
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 pt-2">
        {subject.kind === 'package' ? (
          <>
            <Row label={t('pages:relations.section.types')}>{pkg?.domainTypes.size}</Row>
            <Row label={t('pages:relations.section.resources')}>
              {pkg && pkg.masterDataResources.size + pkg.userDataResources.size}
            </Row>
          </>
        ) : (
          <Row label={t('pages:relations.details.package')}>{packageName(subject.packageId) ?? subject.packageId}</Row>
        )}
        {location !== undefined && (
          <>
            <Row label={t('pages:relations.details.model')}>{modelName(location)}</Row>
            <Row label={t('pages:relations.details.service')}>{location.service}</Row>
          </>
        )}
      </dl>
      {subject.kind === 'domainType' && pkg !== undefined && <DomainTypeDetailsView pkg={pkg} subject={subject} />}
    </>
  )
}

/**
 * `satisfies` makes the type check fail when a kind of subject is added without a text here, while
 * `as const` keeps the keys as literals for the translate function.
 */
const KIND_TEXTS = {
  package: 'pages:relations.kind.package',
  masterDataResource: 'pages:relations.kind.masterDataResource',
  userDataResource: 'pages:relations.kind.userDataResource',
  domainType: 'pages:relations.kind.domainType',
  actionTransform: 'pages:relations.kind.actionTransform',
  uiComponent: 'pages:relations.kind.uiComponent',
} as const satisfies Record<ProblemSubject['kind'], string>

/**
 * A fragment rather than an element around the two, so that term and description are direct
 * children of the list and fall into its two grid columns.
 */
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <>
    <dt className="text-muted">{label}</dt>
    <dd className="min-w-0 break-words">{children}</dd>
  </>
)

/** What the type says of itself, and its properties. */
function DomainTypeDetailsView({
  pkg,
  subject,
}: {
  pkg: PackageStructure
  /**
   * Narrowed to domain types, because `domainTypeId` does not exist on the other kinds; the caller
   * checks the kind before it renders this.
   */
  subject: Extract<ProblemSubject, { readonly kind: 'domainType' }>
}) {
  const t = useTranslate()
  const language = useLanguage()
  const { project } = useProjectPage()
  const names = useFindingNames(project)
  const declaring = project.getPackage(pkg.id)
  // Stays undefined if the project has no such package or if the type cannot be resolved in it. In
  // both cases the rows above remain and nothing is added to them.
  const resolution = declaring && project.typeIndex.resolvedTypeInPackage(declaring, subject.domainTypeId)
  if (resolution === undefined) return null
  const { texts } = resolution.domainType.localizedDisplay
  // The fallback to an empty object keeps the destructuring from throwing when there is no entry;
  // the description is then undefined and its paragraph is left out.
  const { description } = computeLocalizedDisplayEntry(texts, language) ?? {}
  const properties = [...resolution.resolved.effectiveProperties.byId.values()]
  // Names the type that a property refers to, looked up as seen from this package. The result is
  // undefined for a property without a reference and while the names are not there yet; the filter
  // below then drops an empty detail, so that no stray space follows the type.
  const targetNameOf = (type: DomainPropertyType) => {
    const domainTypeId = PropertyType.referencedTypeId(type, { includeInline: true })
    return domainTypeId && names?.type({ packageId: pkg.id, domainTypeId })
  }
  return (
    <>
      {resolution.kind === 'overlay' && <p className="pt-2 text-muted">{t('pages:relations.extension')}</p>}
      {description !== undefined && <p className="pt-2">{description}</p>}
      <TypeUses packageId={pkg.id} domainTypeId={subject.domainTypeId} />
      {properties.length > 0 && (
        <>
          <h3 className="pt-3 text-muted">{t('pages:relations.details.properties')}</h3>
          <ul>
            {properties.map(({ id, name, type }) => (
              <li key={id} className="break-words py-0.5">
                {name}{' '}
                <span className="text-muted text-sm">
                  {[typeText(t, type), typeDetailText(type, targetNameOf(type))].filter(Boolean).join(' ')}
                </span>
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  )
}
