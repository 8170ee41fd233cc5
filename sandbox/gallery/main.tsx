import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '../../app/common/ui/look.css'
import { Bar, Tabs } from '../../app/common/ui/page'
import { Controls } from './Controls'
import { Lists } from './Lists'
import { Overlays } from './Overlays'

const parts = { Controls, Lists, Overlays }
const names = Object.keys(parts) as (keyof typeof parts)[]
const named = (address: string) => names.find(name => `#${name}` === address) ?? 'Controls'

function Gallery() {
  const [current, setCurrent] = useState(named(window.location.hash))
  const Part = parts[current]
  const open = (name: string) => {
    window.location.hash = name
    setCurrent(named(`#${name}`))
  }
  return (
    <>
      <Bar title="The plain set" subtitle="Every component in its states" />
      <Tabs label="Parts" current={current} tabs={names.map(name => ({ key: name, label: name }))} onChoose={open} />
      <main>
        <Part />
      </main>
    </>
  )
}

const element = document.getElementById('page')
if (element) createRoot(element).render(<Gallery />)
