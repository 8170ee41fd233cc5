// @vitest-environment node
import { afterEach, describe, expect, it, vi } from 'vitest'
import { DateUtil } from './dateUtil'

/** With their minutes ahead of UTC in January. */
const zones = Object.entries({ 'Asia/Kathmandu': 345, 'America/New_York': -300, 'Pacific/Auckland': 780 })
afterEach(() => void vi.unstubAllEnvs())
const on = (year: number, month: number, day: number, hour = 0, minute = 0, second = 0, ms = 0) =>
  new Date(year, month - 1, day, hour, minute, second, ms)

describe.each(zones)('in the zone %s', (zone, minutesAhead) => {
  it('reads texts without an offset as local time, and others as the instant they name', () => {
    vi.stubEnv('TZ', zone)
    expect(DateUtil.parse('2016-01-05')?.getTime()).toBe(Date.UTC(2016, 0, 5, 0, -minutesAhead))
    expect(DateUtil.parse('2016-03-05')).toEqual(on(2016, 3, 5))
    expect(DateUtil.parse('2016-3-01')).toEqual(on(2016, 3, 1))
    expect(DateUtil.parse('2016-03-05 10:20')).toEqual(on(2016, 3, 5, 10, 20))
    expect(DateUtil.parse('2016-03-05T10:20:30.5')).toEqual(on(2016, 3, 5, 10, 20, 30, 500))
    const instant = new Date(Date.UTC(2016, 2, 5, 4, 50, 30))
    for (const text of [
      '2016-03-05T10:20:30+0530',
      '2016-03-05T10:20:30.000+05:30',
      '2016-03-05T04:50:30Z',
      '2016-03-04T23:50:30.000-0500',
    ]) {
      expect(DateUtil.parseServerDateToDate(text)).toEqual(instant)
    }
  })

  it('writes what it has read, on every day of the year and its changes of the clock', () => {
    vi.stubEnv('TZ', zone)
    for (const { date, dayNumber } of DateUtil.createDays('2018-01-01', '2018-12-31')) {
      const day = DateUtil.getDateWithoutTime(date)
      expect(DateUtil.getDateWithoutTime(day)).toBe(day)
      expect(DateUtil.diffInDaysRegardlessOfTime('2018-01-01', DateUtil.addSeconds(date, 22 * 3600))).toBe(
        dayNumber - 1,
      )
      expect(DateUtil.getDateWithoutTime(DateUtil.addDays(on(2018, 1, 1, 12), dayNumber - 1))).toBe(day)
    }
    expect(DateUtil.createDays('2018-01-01', '2018-12-31')).toHaveLength(365)
  })

  it.each([
    ['2018-03-10', '2018-03-12', 3], // New York goes forward
    ['2018-11-03', '2018-11-05', 3], // and back
    ['2018-09-29', '2018-10-01', 3], // Auckland goes forward
    ['2018-03-31', '2018-04-02', 3], // and back
    ['2018-04-02', '2018-04-02', 1],
    ['2018-04-03', '2018-04-02', 0],
  ])('counts the days from %s to %s: %i', (start, end, count) => {
    vi.stubEnv('TZ', zone)
    const days = DateUtil.createDays(`${start}T18:00`, `${end}T06:00`)
    expect(days.map(day => day.dayNumber)).toEqual([1, 2, 3].slice(0, count))
    expect(days.every(({ date }) => date.getHours() === 0)).toBe(true)
    expect(DateUtil.diffInDaysRegardlessOfTime(DateUtil.parse(start), DateUtil.parse(end))).toBe(count - 1)
  })
})

describe('reading', () => {
  it.each(['2016-02-30', '2016-13-01', 'Malaria 12', '2016-03-05T25:00', '2016-03-05T10:61', 'yesterday'])(
    'finds no date in "%s"',
    text => {
      expect(DateUtil.isInvalid(DateUtil.parse(text))).toBe(true)
      expect(DateUtil.formatDateWithoutTime(text)).toBe(text)
    },
  )

  it('takes a year as it is typed, and finds no date in a number', () => {
    expect(DateUtil.parse('0019-03-05')?.getFullYear()).toBe(19)
    expect(DateUtil.parse('20160305T1020')).toEqual(on(2016, 3, 5, 10, 20))
    expect(DateUtil.isInvalid(DateUtil.parse('12345'))).toBe(true)
  })

  it.each([
    ['America/New_York', '2018-11-04T01:30:00-0500'],
    ['Pacific/Auckland', '2018-04-01T02:30:00+1200'],
  ])('stays in the second of two equal hours when %s puts the clock back', (zone, text) => {
    vi.stubEnv('TZ', zone)
    expect(DateUtil.addDays(text, null)).toEqual(DateUtil.parse(text))
  })

  it('gives none for empty values, and dates that compare with nothing', () => {
    for (const empty of [null, undefined, '', 0]) {
      expect([
        DateUtil.parse(empty),
        DateUtil.parseDatetime(empty),
        DateUtil.getDateWithoutTime(empty),
        DateUtil.formatTime(empty),
      ]).toEqual([null, null, null, null])
      expect([
        DateUtil.isSameDate(empty, empty),
        DateUtil.isSameDateTime(empty, empty),
        DateUtil.isBeforeDate(empty, new Date()),
      ]).toEqual([false, false, false])
      expect(DateUtil.getISOString(empty)).toBeNull()
    }
  })
})

describe('writing', () => {
  const afternoon = on(2016, 3, 5, 15, 4, 9, 7)

  it('writes for people and for the server', () => {
    expect(DateUtil.formatDateWithoutTime('2016-03-05')).toBe('05 Mar 16')
    expect(DateUtil.formatDateWithTime(String(afternoon.getTime()))).toBe('05 Mar 16 3:04 pm')
    expect(DateUtil.formatTime(afternoon)).toBe('3:04 pm')
    expect(DateUtil.getDateInMonthsAndYears(afternoon)).toBe('Mar 16')
    expect(DateUtil.parseLongDateToServerFormat(afternoon)).toBe('2016-03-05T15:04:09.007')
    expect(DateUtil.getDateTimeInSpecifiedFormat(afternoon, 'dddd, MMMM Do YYYY, HH:mm:ss')).toBe(
      'Saturday, March 5th 2016, 15:04:09',
    )
    vi.stubEnv('TZ', 'Asia/Kathmandu')
    expect(DateUtil.getDateTimeInSpecifiedFormat('2017-03-04T10:20:30Z', 'YYYY-MM-DDTHH:mm:ssZZ')).toBe(
      '2017-03-04T16:05:30+0545',
    )
  })

  it.each([
    ['2016-03-05', '05 Mar 16'],
    ['2016-03-05T12:00:00.000+0000', '05 Mar 16'],
    ['2016-03-05T00:00:00.000+0900', '05 Mar 16'], // the day of a server further east
    ['2016-03-05 10:00', '2016-03-05 10:00'],
    ['2016-02-30', '2016-02-30'],
    [1457136000000, 1457136000000],
    [null, null],
  ])('strictly, %j becomes %j', (value, text) => {
    vi.stubEnv('TZ', 'Asia/Kathmandu')
    expect(DateUtil.formatDateInStrictMode(value)).toBe(text)
  })
})

describe('differences', () => {
  const ten = on(2016, 3, 5, 10)

  it('counts whole periods', () => {
    expect(DateUtil.diffInDays(ten, on(2016, 3, 6, 9, 59))).toBe(0)
    expect([
      DateUtil.diffInMinutes(ten, on(2016, 3, 5, 10, 1)),
      DateUtil.diffInMinutes(on(2016, 3, 5, 10, 1), ten),
    ]).toEqual([1, -1])
    expect(DateUtil.getDayNumber('2016-03-05', ten)).toBe(1)
    expect([DateUtil.isBeforeDate(ten, on(2016, 3, 5, 11)), DateUtil.isSameDateTime(ten, on(2016, 3, 5, 10))]).toEqual([
      true,
      true,
    ])
    expect(DateUtil.diffInDays(ten, on(2016, 3, 6, 10))).toBe(1)
    expect(DateUtil.diffInDays(ten, on(2016, 3, 5, 9, 59, 59, 999))).toBe(-1)
    const later = on(2016, 3, 5, 10, 1, 59, 900)
    expect([DateUtil.diffInSeconds(ten, later), DateUtil.diffInSeconds(later, ten)]).toEqual([-119, 119])
  })

  it.each([
    ['2010-03-15', '2016-03-14', [5, 11, 30]],
    ['2016-02-29', '2017-02-28', [0, 11, 27]],
    ['2015-01-31', '2015-03-01', [0, 1, 1]],
    ['2015-12-31', '2016-01-01', [0, 0, 1]],
    ['2015-11-10', '2016-02-10', [0, 3, 0]],
    ['2016-05-05', '2016-05-05', [0, 0, 0]],
  ])('from %s to %s are %j years, months and days', (from, to, [years, months, days]) => {
    expect(DateUtil.diffInYearsMonthsDays(from, to)).toEqual({ years, months, days })
  })
})

describe('arithmetic', () => {
  it('keeps the day of the month where there is one, and the clock time', () => {
    vi.stubEnv('TZ', 'America/New_York')
    const lastOfMarch = on(2018, 3, 31, 10, 45)
    expect(DateUtil.subtractMonths(lastOfMarch, 1)).toEqual(on(2018, 2, 28, 10, 45))
    expect(DateUtil.subtractYears('2016-02-29', 1)).toEqual(on(2015, 2, 28))
    expect(DateUtil.addDays(on(2018, 3, 10, 10), 1)).toEqual(on(2018, 3, 11, 10))
    for (const nothing of [null, undefined, '', 'x'])
      expect(DateUtil.addDays(lastOfMarch, nothing)).toEqual(lastOfMarch)
  })

  it.each([
    [2 * 24 * 60, 2, 'Days'],
    [14 * 24 * 60, 2, 'Weeks'],
    [60 * 24 * 60, 2, 'Months'],
    [90, 90, 'Minutes'],
    [0, undefined, undefined],
    [1.5, undefined, undefined],
    [-60, undefined, undefined],
  ])('tells %s minutes as %s %s', (minutes, value, unitName) => {
    expect(DateUtil.convertToUnits(minutes)).toMatchObject({
      ...(value && { value, unitName }),
      allUnits: { Years: 525600, Minutes: 1 },
    })
    expect(DateUtil.convertToUnits(minutes).value).toBe(value)
  })
})

describe('the end of a duration', () => {
  it.each([
    ['Months', 1, on(2018, 3, 3, 10)],
    ['Weeks', 2, on(2018, 2, 14, 10)],
    ['Days', 1, on(2018, 2, 1, 10)],
    ['Hours', 15, on(2018, 2, 1, 1)],
    ['Courses', 3, on(2018, 1, 31, 10)],
  ])('%s × %i', (unit, count, end) => {
    expect(DateUtil.getEndDateFromDuration(on(2018, 1, 31, 10, 45), count, unit)).toEqual(end)
  })

  it('of months and years stays within the month', () => {
    const lastOfJanuary = on(2016, 1, 31, 10, 45)
    expect([
      DateUtil.addMonths(lastOfJanuary, 1),
      DateUtil.addYears(on(2016, 2, 29), 1),
      DateUtil.addMinutes(lastOfJanuary, 20),
      DateUtil.getDateTimeWithoutSeconds(DateUtil.addSeconds(lastOfJanuary, 45)),
    ]).toEqual([on(2016, 2, 29, 10, 45), on(2017, 2, 28), on(2016, 1, 31, 11, 5), lastOfJanuary.getTime()])
  })
})
