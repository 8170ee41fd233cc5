import type { ReactNode } from 'react'
import styles from './printedTab.css?raw'
import type { Printing } from './tabConfig'

/** A tab on paper, under the heading that it is configured with. */
export function PrintedTab({ printing = {}, children }: { printing?: Printing; children: ReactNode }) {
  const { logo, title, header } = printing
  return (
    <>
      <style>{styles}</style>
      <header className="print-head">
        <h1>
          {logo && <img src={logo} alt="" />}
          {title}
        </h1>
        {header && <h2>{header}</h2>}
      </header>
      {children}
    </>
  )
}
