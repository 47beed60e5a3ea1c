import { ShaderChunk } from "three";

/** What the engine does, in fewer steps: it looks for the side of the cube twice, and works out all branches for each. */
const LOOK_UP = /* glsl */ `
#ifdef ENVMAP_TYPE_CUBE_UV
#define LEAST_MIP 4.0
#define LEAST_SIDE 16.0

/** Where a direction meets its side of the cube, and the column and row of that side in the picture. */
vec4 placeOnCube( vec3 direction ) {
  vec3 reach = abs( direction );
  float isX = float( reach.x > reach.z && reach.x > reach.y );
  float isZ = float( reach.z >= reach.x && reach.z > reach.y );
  vec3 side = vec3( isX, 1.0 - isX - isZ, isZ );
  float sense = dot( direction, side ) > 0.0 ? 1.0 : -1.0;
  vec2 at = side.x * vec2( sense * direction.z, direction.y )
    + side.y * vec2( -direction.x, -sense * direction.z )
    + side.z * vec2( -sense * direction.x, direction.y );
  return vec4( 0.5 * ( at / dot( reach, side ) + 1.0 ), side.y + 2.0 * side.z, 0.5 - 0.5 * sense );
}
vec3 lightAt( sampler2D envMap, vec4 place, float mip ) {
  float size = exp2( max( mip, LEAST_MIP ) );
  highp vec2 at = place.xy * ( size - 2.0 ) + 1.0 + place.zw * size;
  at += vec2( max( LEAST_MIP - mip, 0.0 ) * 3.0 * LEAST_SIDE, 4.0 * ( exp2( CUBEUV_MAX_MIP ) - size ) );
  return textureLod( envMap, at * vec2( CUBEUV_TEXEL_WIDTH, CUBEUV_TEXEL_HEIGHT ), 0.0 ).rgb;
}
vec3 bilinearCubeUV( sampler2D envMap, vec3 direction, float mip ) {
  return lightAt( envMap, placeOnCube( direction ), mip );
}
float roughnessToMip( float roughness ) {
  if ( roughness < 0.21 ) return -2.0 * log2( 1.16 * roughness );
  // Lines that get steeper: the highest one counts.
  return max( max( 5.0 * ( 1.0 - roughness ) - 2.0, 7.5 * ( 0.8 - roughness ) - 1.0 ), ( 0.4 - roughness ) / 0.095 + 2.0 );
}
vec4 textureCubeUV( sampler2D envMap, vec3 direction, float roughness ) {
  float mip = clamp( roughnessToMip( roughness ), -2.0, CUBEUV_MAX_MIP );
  vec4 place = placeOnCube( direction );
  float sharper = floor( mip ) + 1.0;
  return vec4( mix( lightAt( envMap, place, sharper ), lightAt( envMap, place, sharper - 1.0 ), sharper - mip ), 1.0 );
}
#endif
`;

const IRRADIANCE = "textureCubeUV( envMap, envMapRotation * worldNormal, 1.0 )";

/**
 * Has materials look up their surroundings in fewer steps. A processor that imitates a graphics card spends most of its
 * time on that; what it draws stays the same.
 */
export function shortenLookUps(): void {
  const physical = ShaderChunk.envmap_physical_pars_fragment;
  if (!physical.includes(IRRADIANCE))
    console.error("[velk] the engine looks up surroundings in another way now");
  Object.assign(ShaderChunk, {
    cube_uv_reflection_fragment: LOOK_UP,
    envmap_physical_pars_fragment: physical.replace(
      IRRADIANCE,
      "vec4( bilinearCubeUV( envMap, envMapRotation * worldNormal, -2.0 ), 1.0 )",
    ),
  });
}
