/*
 * Draws one split button from the controller's options, with texts from buttonText and presses
 * going to print; with an empty list there is no button at all.
 */
import { widget } from '../../common/page/screen'
import { SplitButton } from '../../common/uiHelper/behaviours/SplitButton'
import { PrintOptionsController } from './printOptionsController'

export const PrintOptions = widget(
  PrintOptionsController,
  ({ controller }: { controller: PrintOptionsController }) =>
    controller.options.length > 0 && (
      <SplitButton
        options={controller.options}
        icon="fa-print"
        optionText={option => controller.buttonText(option)}
        optionClick={option => controller.print(option)}
      />
    ),
)
