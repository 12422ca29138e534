import type { Component } from 'vue'

/** The files of all screens. Their list is long, so it comes after the screen on which one begins. */
export const otherPages = import.meta.glob<{ default: Component }>('../pages/**/*.vue')
