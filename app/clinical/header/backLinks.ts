import type { BackLink } from '../../common/uiHelper/leaving/backlinkService'

export const homeLink: BackLink = { url: '../home/index.html', accessKey: 'h', icon: 'fa-home', title: 'HOME_KEY' }

/** Its address follows the name of the configuration that the open screen has. */
export const patientsLink = { url: '#', accessKey: 'p', id: 'patients-link', icon: 'fa-users', title: 'PATIENTS_KEY' }
