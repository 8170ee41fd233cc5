import { type Column, Row, Rows, Table, Tile, Tiles } from '../../app/common/ui/lists'
import { Card } from '../../app/common/ui/page'

const vitals = [
  { name: 'Pulse', unit: '/min', today: '112', before: '84', high: true },
  { name: 'Temperature', unit: '°C', today: '38.4', before: '36.9' },
]

const columns: Column<(typeof vitals)[number]>[] = [
  {
    key: 'name',
    head: 'Observation',
    cell: row => (
      <>
        {row.name} <span className="soft">{row.unit}</span>
      </>
    ),
  },
  {
    key: 'today',
    head: 'Today',
    right: true,
    cell: row => (row.high ? <span className="tag wait">{row.today} high</span> : row.today),
  },
  { key: 'before', head: '12 Dec', right: true, cell: row => row.before },
]

const patients = [
  { name: 'Meena Kumari', note: '34 years, female · Rampur', number: 'GAN 200 900' },
  { name: 'Sumee Kuikel', note: '61 years, female · Rampur', number: 'GAN 198 071' },
]

export const Lists = () => (
  <>
    <Tiles>
      <Tile icon="fa-stethoscope" label="Clinical" note="Consultations, treatment" href="#controls" />
      <Tile icon="fa-user-plus" label="Registration" href="#controls" />
      <Tile icon="fa-bar-chart" label="Reports" note="Online only" href="#controls" />
    </Tiles>
    <div className="cols">
      <Card title="Vitals" flush>
        <Table columns={columns} rows={vitals} rowKey={row => row.name} />
      </Card>
      <Card title="Patients" flush>
        <Rows>
          {patients.map(({ name, note, number }) => (
            <Row
              key={name}
              title={name}
              note={note}
              end={<span className="num">{number}</span>}
              start={<span className="photo">{name[0]}</span>}
              href="#lists"
            />
          ))}
          <Row title="Without a photo" onClick={() => undefined} />
        </Rows>
      </Card>
      <Card title="Laboratory">
        <p className="soft">No results yet.</p>
      </Card>
    </div>
  </>
)
