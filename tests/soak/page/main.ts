/*
 * Puts one Device on the window, where page scripts reach it.
 */
import { Device } from './device'

Object.assign(window, { device: new Device() })
