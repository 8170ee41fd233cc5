/** The second script of the form library for pages that are not ours: all controls and designer views, and their look. */
import './look.css'
import { publishFormControls } from '../components/zanvik-form-controls/src/published/formControls'

publishFormControls()
