/*
 * Makes the privilege check and the extension list available to templates that are configured as
 * text, the list both as an element and as an attribute on another element.
 */
import type { Markup } from '../../page/markup/markup'
import { AppExtensionList } from './appExtensionList'
import { ShowIfPrivilege } from './showIfPrivilege'

/** Lets configured markup use `show-if-privilege` and `app-extension-list`. */
export function registerExtensionMarkup(markup: Markup): void {
  markup.registerAttribute('show-if-privilege', (privileges, element) => (
    <ShowIfPrivilege privileges={privileges}>{element}</ShowIfPrivilege>
  ))
  markup.registerWidget('app-extension-list', AppExtensionList, {
    texts: ['extn-point-id', 'show-label'],
    asAttribute: true,
  })
}
