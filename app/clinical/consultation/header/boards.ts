import { DASHBOARD } from '../../routing'

/** What tells two boards of one state apart. */
export const OWN_PARAMETERS = ['conceptSetGroupName', 'tabConfigName'] as const

export const isBoard = (stateName = '') => stateName.startsWith(`${DASHBOARD}.`)
