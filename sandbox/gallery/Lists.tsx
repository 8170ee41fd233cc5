import { type Column, Table, Tile, Tiles } from '../../app/common/ui/lists'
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

export const Lists = () => (
  <>
    <Tiles>
      <Tile icon="fa-stethoscope" label="Clinical" href="#controls" />
      <Tile icon="fa-user-plus" label="Registration" href="#controls" />
      <Tile icon="fa-bar-chart" label="Reports" href="#controls" />
    </Tiles>
    <div className="cols">
      <Card title="Vitals" flush>
        <Table columns={columns} rows={vitals} rowKey={row => row.name} />
      </Card>
      <Card title="Laboratory">
        <p className="soft">No results yet.</p>
      </Card>
    </div>
  </>
)
