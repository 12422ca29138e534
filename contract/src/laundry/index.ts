export interface LaundryCalls {}
