import { testScenes } from './testScenes'

testScenes({ platform: 'chrome-app' })
