import { type ComponentProps, useState } from 'react'
import { Input } from '../../ui/inputs'

interface NumberInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  /** Null while the input is empty, or holds no number: then its form is refused. */
  onChange: (value: number | null) => void
}

/** For a model that holds a number. "1.0" stays as it is typed, since it may be on its way to "1.05". */
export function NumberInput({ value, onChange, ...attributes }: NumberInputProps) {
  const [typed, setTyped] = useState('')
  const type = (text: string) => {
    setTyped(text)
    onChange(text === '' ? null : Number(text))
  }
  return (
    <Input
      {...attributes}
      type="number"
      value={typed !== '' && Number(typed) === value ? typed : value}
      onChange={type}
    />
  )
}
