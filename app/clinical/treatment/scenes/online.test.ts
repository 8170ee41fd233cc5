import { testScenes } from './testScenes'

testScenes({ platform: 'online' })
