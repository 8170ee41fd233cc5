/*
 * Pins down which imports the layers allow, with one made-up line of code for each case. The files
 * needn't exist, as only the path and the text are looked at. A refused import must give just one
 * objection, so where several rules could apply, their order decides the reason.
 */
import { expect, it } from 'vitest'
import { objectionsTo } from './layers'

const FORMS = 'app/components/zanvik-form-controls/src/form.ts'

// Folders in one row may use each other, as auth and i18n do. Packages such as mobx aren't looked
// at, and the last two files pass by their names alone, as tests or test helpers.
it.each([
  ['app/home/login/login.ts', "import { a } from '../../common/auth/user'"],
  ['app/home/login/login.ts', "import { a } from '../states'"],
  ['app/common/auth/user.ts', "import { a } from '../i18n/texts'"],
  ['app/common/offline/queue/queue.ts', "import { observable } from 'mobx'"],
  [FORMS, "import { a } from '../../../common/ui/Field'"],
  ['app/forms/formControls.ts', "import '../components/zanvik-form-controls/src/published/formControls'"],
  ['app/common/util/dates.test.ts', "import { a } from '../../../sandbox/server'"],
  ['app/common/offline/testDevice.ts', "import { a } from '../auth/user'"],
])('%s may say %s', (file, code) => {
  expect(objectionsTo(file, code)).toEqual([])
})

// Relative paths are resolved first: from `app/common/offline`, `../../offline/states` is the page
// `app/offline`, not the layer of that name.
it.each([
  ['app/common/domain/visit.ts', "import type { A } from '../offline/store/localStore'", 'never up'],
  ['app/common/offline/sync.ts', "import {\n  a,\n} from '../../offline/states'", 'never up'],
  ['app/common/util/dates.ts', "export { a } from '../page/clock'", 'never up'],
  ['app/common/ui/Field.tsx', "const a = await import('../page/screen')", 'never up'],
  ['app/common/offline/sync.ts', "import { a } from '../strategies'", 'never up'],
  ['app/common/domain/visit.ts', "import '../../components/zanvik-form-controls/src/form'", 'never up'],
  [FORMS, "import { a } from './designer/descriptors'", 'for other pages'],
  ['app/clinical/main.tsx', "await import('../components/zanvik-form-controls/src/designer')", 'for other pages'],
  ['app/home/main.tsx', "import '../offline/states'", 'pages do not use each other'],
  [FORMS, "import { a } from '../../../common/page/http'", 'only itself and common/ui'],
  ['app/home/main.tsx', "import { a } from '../../sandbox/server'", 'nothing outside its folder'],
  ['app/common/extras/a.ts', "import { a } from '../util/dates'", 'needs a place'],
  ['app/common/util/dates.ts', "import { a } from '../extras/a'", 'needs a place'],
])('%s may not say %j', (file, code, reason) => {
  expect(objectionsTo(file, code)).toEqual([expect.stringContaining(reason)])
})
