/** The first script of the form library for pages that are not ours: it shows forms. */

import { Http } from '../common/page/http/http'
import { publishPageFunctions } from '../components/zanvik-form-controls/src/published/pageFunctions'
import { ScriptsAtHand } from './scriptsAtHand'

const constants = { hostURL: '' }
publishPageFunctions({ constants, http: new Http({ constants }), scripts: new ScriptsAtHand() })
