/*
 * Turns configured links into addresses for the patient at hand and draws those that the user may
 * follow as buttons. The params and link values are first reduced to links that can be filled and
 * opened; a reaction then asks the page access about them again whenever that list changes in
 * content. The view draws from the last loaded answer, so a link appears once its check is
 * through.
 */
import { compareStructural, reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { formatUrl, placesIn } from '../../appFramework/formatUrl'
import { type Titled, titleTranslate } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { mayOpen } from '../../page/routing/links'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { LinkButton } from '../../ui/Button'
import { ControlCard } from '../frame/ControlCard'
import { usePrinting } from '../frame/printing'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

interface Link extends Titled {
  readonly url: string
}

export interface LinkSettings extends Titled {
  readonly showLinks?: readonly string[]
  readonly customLinks?: readonly Link[]
}

type LinkParams = Readonly<Record<string, string | null | undefined>>

/**
 * Each row holds the name used in showLinks, the translation key and the address. The order of the
 * rows is the order on screen, whatever order showLinks has.
 */
const STANDARD_LINKS = [
  ['home', 'HOME_DASHBOARD_KEY', '../home/index.html#/dashboard'],
  [
    'visit',
    'PATIENT_VISIT_PAGE_KEY',
    '../clinical/index.html#/default/patient/{{patientUuid}}/dashboard/visit/{{visitUuid}}/?encounterUuid=active',
  ],
  ['inpatient', 'PATIENT_ADT_PAGE_KEY', '../adt/index.html#/patient/{{patientUuid}}/visit/{{visitUuid}}/'],
  [
    'enrolment',
    'PROGRAM_MANAGEMENT_PAGE_KEY',
    '../clinical/index.html#/programs/patient/{{patientUuid}}/consultationContext',
  ],
  ['visitAttribute', 'PATIENT_VISIT_ATTRIBUTES_PAGE_KEY', '../registration/index.html#/patient/{{patientUuid}}/visit'],
  ['registration', 'PATIENT_REGISTRATION_PAGE_KEY', '../registration/index.html#/patient/{{patientUuid}}'],
] as const

/** The links whose places can all be filled, with their addresses. */
function linksOf({ showLinks, customLinks }: LinkSettings, values: LinkParams): Link[] {
  // A name in showLinks that has no row here is passed over.
  const standard = STANDARD_LINKS.flatMap(([name, translationKey, url]) =>
    showLinks?.includes(name) ? { translationKey, url } : [],
  )
  // Encoding keeps a value from changing the address around it: "a&b" goes in as "a%26b".
  const encoded = Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, encodeURIComponent(value ?? '')]),
  )
  // Places are checked against the raw values, so one that is missing, null or empty drops the
  // link. Whether an address may be opened is asked after filling, because a value can be part of
  // what decides it.
  return [...standard, ...(customLinks ?? [])]
    .filter(({ url }) => placesIn(url).every(name => values[name]))
    .map(link => ({ ...link, url: formatUrl(link.url, encoded) }))
    .filter(({ url }) => mayOpen(url))
}

/**
 * True if neither list is given or both are empty. With showLinks empty and customLinks absent it
 * is false, and the control then says nothing.
 */
const offersNone = ({ showLinks, customLinks }: LinkSettings) =>
  (!showLinks && !customLinks) || (showLinks?.length === 0 && customLinks?.length === 0)

interface Inputs {
  readonly params?: LinkSettings
  readonly linkParams?: LinkParams
}

class NavigationLinksController {
  readonly usable = new Load(() => this.findUsable())

  constructor(
    private readonly services: Uses<'pageAccess'>,
    readonly inputs: Inputs,
  ) {}

  start() {
    const look = () => void this.usable.run()
    // The links are built anew at each reading, so they are compared by content; by identity,
    // equal links would set off another check. The function returned ends the reaction.
    return reaction(() => this.links, look, { equals: compareStructural, fireImmediately: true })
  }

  private get links() {
    return linksOf(this.inputs.params ?? {}, this.inputs.linkParams ?? {})
  }

  private async findUsable(): Promise<Link[]> {
    // Taken once, before the wait: the answers are matched to the links by position, and a list
    // read again afterwards could have changed.
    const { links } = this
    const { pageAccess } = this.services
    // Where it can't be told, the page that is opened decides.
    const usable = await Promise.all(links.map(({ url }) => pageAccess.mayFollow(url).catch(() => true)))
    return links.filter((_, place) => usable[place])
  }
}

/** Links to other screens, each opening in a window of its own. Paper has no use for them. */
export const NavigationLinks = widget(
  NavigationLinksController,
  observer(({ controller }: { controller: NavigationLinksController }) => {
    const translate = useTranslate()
    const { params = {} } = controller.inputs
    const title = useTitle(params)
    if (usePrinting()) return null
    // Two links with the same title and address share a key and make one button, which also keeps
    // the React keys distinct. Until the first answer the map is empty.
    const links = new Map(
      controller.usable.value?.map(link => [`${titleTranslate(translate, link)} ${link.url}`, link]),
    )
    // The title of a link also names its target window; the standard links have none and use
    // _blank.
    return (
      <ControlCard title={title}>
        {offersNone(params) && <p className="sentence soft">{translate('NO_NAVIGATION_LINKS_KEY')}</p>}
        {links.size > 0 && (
          <div className="links">
            {[...links].map(([key, link]) => (
              <LinkButton key={key} href={link.url} target={link.title || '_blank'} rel="noopener">
                {titleTranslate(translate, link)}
              </LinkButton>
            ))}
          </div>
        )}
      </ControlCard>
    )
  }),
)
