// The form of everything that app and service say to each other.

export type Id = number
/** An amount: text with two decimals. */
export type Money = string
/** Switches travel as numbers. */
export type Flag = 0 | 1

/** Who wrote something down: the store's administrator is the boss. */
export interface Maker {
  name: string
  is_admin: number
}

export interface ApiResponse<T = unknown> {
  code: number
  msg: string
  data: T
}

/** The codes that mean the same for every call. */
export const ApiResultCode = {
  ok: 0,
  refused: -1,
  /** Something broke on the way: what was posted may have been booked all the same. */
  broken: -2,
  signInAgain: -3,
  signInExpired: -999,
  transport: -100001,
} as const

/** Whether nobody knows what became of a call. */
export const isLost = (code: number) => code === ApiResultCode.transport || code === ApiResultCode.broken

/** Why a call was refused, in `data.reason` with what else the app needs to go on. */
export type RefusalReason =
  /** The bill costs something else by now. */
  | 'changed'
  /** The store wants to know how it was paid. */
  | 'method'
  /** The member's cards want his password. */
  | 'password'
  /** The picture riddle was not solved. */
  | 'captcha'
  /** The same form has booked something else before, which `earlier` says. */
  | 'booked'
  /** Somebody else has changed the order meanwhile. */
  | 'edited'
  /** The form was given up. */
  | 'ended'
  /** The store has not said yet when it can be booked. */
  | 'hours'
  /** These `users` have no card that pays. */
  | 'too few counts'

/** What a form has booked already. */
export interface Earlier<Data = unknown> {
  /** As "9:05". */
  time: string
  money: Money | null
  /** What the call answered. */
  data: Data
}

export interface PageQuery {
  /** From 1. */
  page?: number
  limit?: number
}

export interface PagedList<T> {
  list: T[]
  total: number
  current_page: number
}

/** A list that comes in one piece. */
export interface WholeList<T> {
  all: T[]
}

/**
 * One call: what is sent and what `data` of the reply holds.
 * The keys of a calls interface are paths; those answered to GET begin with "GET ".
 */
export interface Call<Sent = undefined, Data = null> {
  sent: Sent
  data: Data
}

declare const holds: unique symbol
/** A record or a list that travels as JSON text inside one field. */
export type JsonText<T> = string & { readonly [holds]: T }

export function jsonText<T>(value: T): JsonText<T> {
  return JSON.stringify(value) as unknown as JsonText<T>
}
