/** For pages that have no React of their own: its package has no file for a script tag. */
import * as React from 'react'
import * as ReactDOM from 'react-dom'
import * as client from 'react-dom/client'

Object.assign(globalThis, { React, ReactDOM: { ...ReactDOM, ...client } })
