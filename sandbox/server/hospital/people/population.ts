/*
 * Invents the people of the villages from their numbers, without keeping them: only a map from
 * uuid to number is held, and a villager is worked out whenever somebody asks. Separate seeded
 * dice for person and village make the answer the same each time, also when only the village is
 * wanted. The first numbers belong to the test cast, whose known traits replace the drawn ones.
 */
import { people } from '../../../../app/common/records/testRecords'
import { day } from '../dates'
import { type AddressEntry, villages } from '../places'
import { Dice, uuidOf } from '../seed'

/** Who somebody is, as far as it takes to find them. */
export interface Villager {
  readonly uuid: string
  /**
   * Position in the population, from 0. It seeds everything else about the person, and a higher
   * number means a later registration.
   */
  readonly number: number
  readonly givenName: string
  /**
   * Empty if there is none, as the family name may be too.
   */
  readonly middleName: string
  readonly familyName: string
  readonly gender: 'F' | 'M' | 'O'
  readonly birthdate: string
  readonly identifier: string
  readonly village: AddressEntry
  readonly registered: Date
}

const womensNames =
  'Asha Bina Chandra Deepa Durga Gauri Hema Indira Jamuna Kamala Kanti Lata Laxmi Maya Nanda Nirmala Parvati Pushpa Radha Rekha Rupa Sarita Shanti Sunita Tara Tulsi Uma Yashoda'
const mensNames =
  'Anand Bhim Bikram Dev Dhan Ganesh Gopal Hari Jeevan Kailash Khem Kishan Lal Madan Mohan Narayan Prem Puran Raju Ram Sher Shyam Sundar Suraj Tej Umesh Vijay'
const lastNames =
  'Adhikari Bhandari Bhotia Bisht Budha Chand Dhami Gurung Joshi Karki Khadka Kunwar Lama Magar Mahara Negi Oli Pant Rai Rana Rawal Rawat Saud Shahi Sherpa Tamang Thapa Upreti'
/**
 * The order of the lists must match the order of the names on the left.
 */
const [women, men, families] = [womensNames, mensNames, lastNames].map(names => names.split(' ')) as [
  string[],
  string[],
  string[],
]

/**
 * The index in this list is the person's number, so reordering the cast would change who has which
 * number.
 */
const cast = Object.values(people)
const firstNumber = 210_000

/** The people of the villages, each made from their number alone. The first are the cast that tests know by name. */
export class Population {
  private readonly numbers = new Map<string, number>()

  constructor(
    readonly size: number,
    private readonly today: Date,
  ) {
    // All uuids are worked out once here, so that finding somebody by uuid needs no search.
    for (let number = 0; number < size; number++) this.numbers.set(this.uuidAt(number), number)
  }

  uuidAt(number: number): string {
    return cast[number]?.uuid ?? uuidOf('patient', number)
  }

  find(uuid: string): Villager | undefined {
    const number = this.numbers.get(uuid)
    return number === undefined ? undefined : this.at(number)
  }

  ownerOf(identifier: string): string | undefined {
    const known = cast.findIndex(({ identifiers }) => identifiers?.[0]?.identifier === identifier)
    // The number is read back from the text: ZAN210005 gives 5. Anything else, and numbers below
    // 210000, end up negative and belong to nobody.
    const number = known >= 0 ? known : /^ZAN\d+$/.test(identifier) ? Number(identifier.slice(3)) - firstNumber : -1
    // A computed number within the cast is refused, because cast members go by their own
    // identifiers and not by the one their number would give.
    return number >= 0 && number < this.size && (known >= 0 || number >= cast.length) ? this.uuidAt(number) : undefined
  }

  /**
   * A cast member lives in the village of their record if it is known; everybody else, and a cast
   * member without a match, gets a drawn one.
   */
  villageAt(number: number): AddressEntry {
    const known = cast[number]?.person.addresses?.[0]?.cityVillage
    return villages.find(({ name }) => name === known) ?? new Dice('village', number).pick(villages)
  }

  at(number: number): Villager {
    // The draws below run in a fixed order; adding or moving one would change the people that come
    // out.
    const dice = new Dice('person', number)
    // The second draw is made only for those who are not F, so about 54% are F, 45% M and 1% O.
    const gender = dice.chance(0.54) ? 'F' : dice.chance(0.98) ? 'M' : 'O'
    // The power of 1.6 makes young people more common: a draw of 0.5 gives 28 years of at most 84,
    // so 1998. Days stop at 28 because every month has them.
    const birthdate = new Date(
      Date.UTC(2026 - Math.floor(85 * (dice.bits() / 2 ** 32) ** 1.6), dice.number(0, 11), dice.number(1, 28)),
    )
    return {
      uuid: this.uuidAt(number),
      number,
      givenName: dice.pick(gender === 'M' ? men : women),
      middleName: dice.chance(0.3)
        ? dice.pick(gender === 'M' ? ['Bahadur', 'Singh', 'Kumar'] : ['Devi', 'Maya', 'Kumari'])
        : '',
      familyName: dice.chance(0.97) ? dice.pick(families) : '',
      gender,
      birthdate: birthdate.toISOString().slice(0, 10),
      identifier: `ZAN${firstNumber + number}`,
      village: this.villageAt(number),
      registered: this.registrationOf(number),
      ...this.traitsOfCast(number),
    }
  }

  /** People came one after another over the last three years, the last of them yesterday. */
  private registrationOf(number: number): Date {
    // With 1000 people, number 999 came one day ago and number 499 came 548.5 days ago.
    return new Date(this.today.getTime() - day - (1 - (number + 1) / this.size) * 1095 * day)
  }

  /**
   * Spread last in the villager, so these fields override the drawn ones. Outside the cast it is
   * empty and changes nothing.
   */
  private traitsOfCast(number: number): Partial<Villager> {
    const record = cast[number]
    if (!record) return {}
    const { givenName, middleName = '', familyName } = (record.person.names?.[0] ?? {}) as Record<string, string>
    const birthdate = record.person.birthdate?.slice(0, 10)
    return {
      givenName,
      middleName,
      familyName,
      birthdate,
      gender: record.person.gender as 'F' | 'M',
      identifier: String(record.identifiers?.[0]?.identifier),
    }
  }
}
