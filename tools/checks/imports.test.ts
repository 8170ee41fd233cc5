// @vitest-environment node
import { expect, it } from 'vitest'
import { circlesIn } from './imports'

const circles = (files: Record<string, string>) => circlesIn(new Map(Object.entries(files)))

// `c.ts` is reached both directly and through `b.ts`. Its import from 'a' has no leading dot, so
// it means a package and not `app/a.ts`.
it('takes two ways to one file for no circle', () => {
  expect(
    circles({
      'app/a.ts': "import { b } from './b'\nimport { c } from './c'\nimport './a.css'",
      'app/b.ts': "import { c } from './c'",
      'app/c.ts': "import { a } from 'a'",
    }),
  ).toEqual([])
})

// `app/main.ts` leads into the circle but isn't part of it, so the line starts at `app/a.ts`.
it.each([
  "import { a } from '../a'",
  "import type { A } from '../a'",
  "export {\n  a,\n} from '../a'",
  "const a = await import('../a')",
])('names the files of a circle that is closed by %j', code => {
  expect(
    circles({
      'app/main.ts': "import './a'",
      'app/a.ts': "import { b } from './parts'",
      'app/parts/index.ts': "export { b } from './B'",
      'app/parts/B.tsx': code,
    }),
  ).toEqual(['A circle of imports: app/a.ts > app/parts/index.ts > app/parts/B.tsx > app/a.ts'])
})
